/** A program with its words, as a shell gives them to it. What only the shell can tell stands there as `unknownPart`. */
export interface ShellCommand {
  words: string[];
  /** What it sets for the program: "CI=1 npm test". */
  sets: string[];
  /** The files that the output goes to, and those of them that the shell empties before anything is read. */
  into: string[];
  empties: string[];
  /** What it reads as if somebody typed it: a file ("< list.txt"), or what the command before it prints ("|"). */
  reads?: string;
}

export const outputBefore = "|";

/** Commands in brackets stand together: what they change of the shell ends with them. */
export type ShellPart = ShellCommand | readonly ShellPart[];

export const unknownPart = "$()";

/** Deeper than that, nobody writes. */
const mostNested = 20;

export function readShellLine(line: string): ShellPart[] {
  return new LineReader(line, 0).read();
}

class LineReader {
  readonly #text: string;
  readonly #depth: number;
  readonly #found: ShellPart[] = [];
  #at = 0;
  #command = begin();
  /** Of "cat <<EOF", the text stands behind the line. */
  #awaited: { command: ShellCommand; end: string; isPlain: boolean }[] = [];

  constructor(text: string, depth: number) {
    this.#text = text;
    this.#depth = depth;
  }

  read(): ShellPart[] {
    while (this.#at < this.#text.length) this.#readPart();
    this.#finish();
    return this.#found;
  }

  #readPart(): void {
    if (this.#take(/[^\S\n]+|\\\r?\n/y)) return;
    const comment = this.#take(/#[^\n]*/y);
    // Windows knows no such comments, and goes on behind the sign.
    if (comment) return void this.#add(readAside(comment[0].slice(1).replace(/^[^&|]*/, ""), this.#depth));
    const redirection = this.#take(/(?:\d*|&)(<<<|<<-?|<(?!\()|>(?!\()[>|]?)(&(?:\d+|-))?/y);
    if (redirection) {
      if (!redirection[2]) this.#redirect(redirection[1] ?? "");
      return;
    }
    const end = this.#take(/[;&|]+|[\n()]/y);
    if (!end) return this.#takeWord(this.#readWord());
    this.#finish();
    if (/^\|&?$/.test(end[0])) this.#command.reads = outputBefore;
    if (end[0] === "\n") this.#readAwaited();
    if (end[0] === "(") this.#add(this.#readBracket());
  }

  #redirect(sign: string): void {
    this.#take(/&?[ \t]*/y);
    const isQuoted = /['"\\]/.test(this.#text[this.#at] ?? "");
    const word = this.#readWord();
    if (sign.startsWith(">")) this.#command.into.push(word);
    if (sign === ">" || sign === ">|") this.#command.empties.push(word);
    if (sign === "<") {
      this.#command.words.push(word);
      this.#command.reads = word;
    }
    if (sign === "<<<") this.#command.words.push("-c", word);
    else if (sign.startsWith("<<")) this.#awaited.push({ command: this.#command, end: word, isPlain: isQuoted });
  }

  /** Such a text belongs to the program that reads it, as behind "-c". */
  #readAwaited(): void {
    for (const { command, end, isPlain } of this.#awaited) {
      const lines: string[] = [];
      for (let line = this.#readLine(); line !== null && line.trim() !== end; line = this.#readLine()) lines.push(line);
      const text = lines.join("\n");
      if (!isPlain) this.#add(readWithin(text, this.#depth));
      command.words.push("-c", text);
    }
    this.#awaited = [];
  }

  #readLine(): string | null {
    return this.#at < this.#text.length ? (this.#take(/([^\n]*)\n?/y)?.[1] ?? null) : null;
  }

  #takeWord(word: string): void {
    const isSetting = this.#command.words.length === 0 && /^\w+\+?=/.test(word);
    (isSetting ? this.#command.sets : this.#command.words).push(word);
  }

  #readWord(): string {
    let word = "";
    for (;;) {
      const quoted = this.#take(/'([^']*)'/y);
      const plain = quoted ? quoted[1] : (this.#take(/[^\s"'`$\\;&|()<>]+/y)?.[0] ?? this.#readQuoted() ?? this.#readUnknown() ?? this.#readEscaped(/\W/));
      // One quote alone is a mere sign, as in the words of other languages.
      const part = plain ?? this.#take(/["'`$\\]/y)?.[0];
      if (part === undefined) break;
      word += part;
    }
    return word;
  }

  #readQuoted(): string | undefined {
    if (this.#text[this.#at] !== '"' || !this.#text.includes('"', this.#at + 1)) return undefined;
    this.#at++;
    let text = "";
    while (this.#at < this.#text.length && !this.#take(/"/y)) text += this.#take(/[^"`$\\]+/y)?.[0] ?? this.#readUnknown() ?? this.#readEscaped(/["`$\\\n]/) ?? this.#text[this.#at++] ?? "";
    return text;
  }

  /** On Windows, the same sign stands in paths. */
  #readEscaped(escaped: RegExp): string | undefined {
    const next = this.#text[this.#at + 1] ?? "";
    if (this.#text[this.#at] !== "\\" || !escaped.test(next)) return undefined;
    this.#at += 2;
    return next === "\n" ? "" : next;
  }

  /** "$(git branch)", "`date`", "${name:-$(date)}", "$'\x6e'" */
  #readUnknown(): string | undefined {
    const command = this.#take(/`((?:[^`\\]|\\[^])*)`/y);
    const value = command ? null : this.#take(/\$\{(?!\w+\})([^}]{0,200})\}/y);
    if (command) this.#add(readAside((command[1] ?? "").replace(/\\([`$\\])/g, "$1"), this.#depth));
    else if (value) this.#add(readWithin(value[1] ?? "", this.#depth));
    else if (this.#take(/[$<>]\(/y)) this.#add(this.#readBracket());
    else if (!this.#take(/\$'(?=[^']*\\)(?:[^'\\]|\\[^])*'/y)) return this.#take(/\$(?=["'])/y) ? "" : undefined;
    return unknownPart;
  }

  /** Up to where the bracket is closed, which quotes inside may hold as well. */
  #readBracket(): ShellPart[] {
    if (this.#depth >= mostNested) return [];
    const inner = new LineReader(this.#text, this.#depth + 1);
    inner.#at = this.#at;
    while (inner.#at < inner.#text.length && !inner.#take(/\)/y)) inner.#readPart();
    inner.#finish();
    this.#at = inner.#at;
    return inner.#found;
  }

  #take(pattern: RegExp): RegExpExecArray | null {
    pattern.lastIndex = this.#at;
    const match = pattern.exec(this.#text);
    if (!match || match[0] === "") return null;
    this.#at = pattern.lastIndex;
    return match;
  }

  #add(parts: readonly ShellPart[]): void {
    if (parts.length > 0) this.#found.push(parts);
  }

  #finish(): void {
    const { words, sets, into } = this.#command;
    if (words.length + sets.length + into.length > 0) this.#found.push(this.#command);
    this.#command = begin();
  }
}

function begin(): ShellCommand {
  return { words: [], sets: [], into: [], empties: [] };
}

/** Of a text, only the commands that the shell puts into it. */
function readWithin(text: string, depth: number): ShellPart[] {
  return readAside(`"${text.replace(/\\[^]|"/g, (sign) => (sign === '"' ? "'" : sign))}"`, depth).filter((part) => !("words" in part));
}

function readAside(text: string, depth: number): ShellPart[] {
  return depth < mostNested && text !== "" ? new LineReader(text, depth + 1).read() : [];
}
