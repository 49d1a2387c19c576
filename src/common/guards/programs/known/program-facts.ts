/** What a program does, whoever calls it. Of one that isn't known, nothing is taken for granted. */
export interface ProgramFacts {
  /** It reads, writes, moves or deletes files, and runs none of them. */
  handlesFiles?: true;
  /** Whatever its words say, it starts no other program by them. */
  startsNothing?: true;
  /** Of the project's files, it runs only those that are named for it, such as its own settings. */
  runsOnlyNamed?: true;
  /** It checks, lays out or translates the project's code, and goes by what that is built with. */
  worksOnCode?: true;
  /** It builds, tests or starts what lies in the folder. */
  buildsFolder?: true;
  /** Of all that lies there, it looks for tests. */
  runsTests?: true;
  /** It runs the scripts of package.json, and brings packages. */
  managesPackages?: true;
  /** It runs the file or the text that it is given. */
  interprets?: true;
  isShell?: true;
  /** What it runs stands line by line in files that are read. */
  followsLines?: true;
  /** Its first word says what to do, and may only ask for something. */
  takesOrders?: true;
  /** The files of the folder by which it goes. */
  goesBy?: readonly string[];
  /** Behind such a word, or at once, comes another program with its own words: "poetry run pytest", "npx vitest". */
  startsBehind?: RegExp | "nothing";
  /** It puts many files into one. */
  packs?: true;
  brings?: "copies" | "packed files" | "fetched files";
  /** Whoever reaches the computer can read the folder by it. */
  servesFolder?: true;
  /** It does what a text says that it reads, as a database does. */
  followsText?: true;
  /** The files that its words name are gone afterwards. */
  removes?: true;
}

/** By which words a program does less than it can. */
export interface TameWords {
  /**
   * With nothing but these, it shows something, or adds something, and that is all. Switches are missing for a reason: some follow links out of the
   * folder (`ls -L`, `grep -R`, `tree -l`), write files (`sort -o`, `git diff --output`), start programs (`diff -l`, a format of `git log`), end what
   * runs (`ss -K`), or never end themselves.
   */
  plain?: PlainWords;
  /** The same for each of its orders: "git status". */
  orders?: Readonly<Record<string, PlainWords>>;
  /** By these, it only tells something, but may ask a server for it. What would print a key or a password is missing, and so is what writes a file. */
  asks?: RegExp;
  /** By the settings and files of the folder, it starts programs, or sends a key elsewhere: one of others could do anything. */
  heedsFolder?: true;
  /** It can be tried out in a copy of the project, as it only handles what it is given, except by the switches that match. */
  rehearsed?: true | RegExp;
}

export interface PlainWords {
  /** Letters of switches, which may stand together behind one dash. */
  letters?: string;
  /** Letters that a number follows. */
  numbers?: string;
  /** Letters that a text follows. */
  texts?: string;
  /** The text may stand in the same word: "-d," */
  areJoined?: boolean;
  /** Long switches that need no value. */
  names?: string;
  /** Long switches with "=" and a value. */
  values?: string;
  /** Long switches with one dash, and those that a text follows: "-type f". */
  tests?: string;
  testsOf?: string;
  /** "-20" */
  takesCount?: boolean;
  /** It repeats its words, whatever they are. */
  repeats?: boolean;
  firstIsPattern?: boolean;
  /** Whether the first operand may be this one. */
  allows?: (text: string) => boolean;
  /** The next one would be written into, or set. */
  mostOperands?: number;
  readsNoFiles?: boolean;
  /** Of a file it tells no more than its name, size and times. */
  tellsNames?: boolean;
  /**
   * It passes lines on as they are, unless a switch matches. In one that is cut or changed, nobody could hide a password: then it is only free over files
   * without any.
   */
  keepsLines?: true | RegExp;
  /** It shows nothing, but puts something beside what is there. With this switch alone, where one is named. */
  adds?: true | string;
}

export type ProgramRow = readonly [names: string, does: ProgramFacts, tame?: TameWords];

export const onlyFiles: ProgramFacts = { handlesFiles: true, startsNothing: true };
