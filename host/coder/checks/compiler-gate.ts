/*
 * Checks a file's proposed or saved text and reports the errors that its earlier text didn't have.
 * `check` settles which text counts, `findNewErrors` compares the errors of both texts, and
 * `#find` picks the checker by the file's name and the project's settings. The result becomes a
 * gate with messages and numbered excerpts. The checkers are kept between calls, so `close` has to
 * end them.
 */
import type { CompilerGate } from "#common/operations/code-edit-operations.ts";
import { hideSecrets } from "#common/projects/secrets/hidden-secrets.ts";
import { readProjectFile } from "../../projects/project-files.ts";
import { newErrors, type CodeError } from "./code-error.ts";
import { PythonErrors } from "./python-errors.ts";
import { findSyntaxErrors } from "./syntax-errors.ts";
import { hasTypes, typeScriptFile } from "./typed-files.ts";
import type { TypeScriptErrors } from "./typescript-errors.ts";

interface Check {
  language: string;
  command: string;
  errors: CodeError[];
}

/**
 * Limits the messages and the excerpts alike.
 */
const mostShown = 12;
const linesAround = 4;

interface Change {
  /** The file's text before the change; without it, every error in the file counts. */
  before?: string | undefined;
  /** Stands in place of the file's own text. */
  text?: string | undefined;
}

/** Whether a change to a file leaves the project as sound as it was: only errors that are new count. */
export class CompilerChecks {
  /**
   * Holds the promise and not the finished object, so that checks that begin together share one
   * compiler.
   */
  #typeScript: Promise<TypeScriptErrors> | undefined;
  readonly #python = new PythonErrors();

  async check(folder: string, filePath: string, change: Change = {}): Promise<CompilerGate> {
    const now = change.text ?? readProjectFile(folder, filePath);
    if (now === null) throw new Error(`There is no file ${filePath}.`);
    const found = await this.findNewErrors(folder, filePath, { ...change, text: now });
    // For the changed file, the excerpt has to come from the text that was checked, since the disk
    // may hold another. A file that can't be found gives an empty text.
    const textOf = (path: string) => (path === filePath ? now : (readProjectFile(folder, path) ?? ""));
    // Errors outside the folder still count and are listed, but get no excerpt.
    const inFolder = found.errors.filter((error) => !error.filePath.startsWith("../"));
    return gateOf(found, inFolder.slice(0, mostShown).map((error) => sliceAround(error, textOf(error.filePath))));
  }

  async findNewErrors(folder: string, filePath: string, { before, text = "" }: Change): Promise<Check> {
    // Other files need a look only if the change may reach them. A TypeScript file whose
    // declarations stay the same is checked alone; with other languages, an earlier text is enough
    // to include the users.
    const changesOthers = before !== undefined && !(typeScriptFile.test(filePath) && (await (await this.#loadTypeScript()).lookAlike(folder, filePath, [before, text])));
    const found = await this.#find(folder, filePath, text, changesOthers ? undefined : new Set([filePath]));
    if (found.errors.length === 0 || before === undefined) return found;
    // Files without errors now can't add new ones, so the earlier state is examined just where
    // errors were found.
    const old = await this.#find(folder, filePath, before, new Set(found.errors.map((error) => error.filePath)));
    return { ...found, errors: newErrors(old.errors, found.errors) };
  }

  /** Every type error of a TypeScript project. */
  async findTypeErrors(folder: string): Promise<CodeError[]> {
    return (await this.#loadTypeScript()).findAll(folder);
  }

  async close(): Promise<void> {
    this.#python.close();
    // Waits for a compiler that is still loading, and doesn't load one just to close it.
    await (await this.#typeScript)?.close();
  }

  /** The compiler is large, and most runs of the host need none. */
  #loadTypeScript(): Promise<TypeScriptErrors> {
    return (this.#typeScript ??= import("./typescript-errors.ts").then(({ TypeScriptErrors: Errors }) => new Errors()));
  }

  async #find(folder: string, filePath: string, text: string, among?: ReadonlySet<string>): Promise<Check> {
    if (typeScriptFile.test(filePath) && hasTypes(folder, filePath)) {
      return { language: "typescript", command: "tsc --noEmit", errors: await (await this.#loadTypeScript()).find(folder, filePath, text, among) };
    }
    if (/\.py$/i.test(filePath)) return { language: "python", command: "pyright", errors: await this.#python.find(folder, filePath, text, among) };
    // Null means that nothing could check this language. It passes the gate as an empty list does,
    // but the command then says "no check".
    const errors = await findSyntaxErrors(filePath, text);
    return { language: /[^.]*$/.exec(filePath)?.[0] ?? "", command: errors ? "syntax check" : "no check", errors: errors ?? [] };
  }
}

function gateOf({ language, command, errors }: Check, slicedContext: CompilerGate["slicedContext"]): CompilerGate {
  const lines = errors.slice(0, mostShown).map(({ filePath, line, message }) => `${filePath}:${line}: ${message}`);
  // With 15 errors, 12 are listed and the last line says "and 3 more".
  const rest = errors.length - lines.length;
  const isOk = errors.length === 0;
  return {
    ok: isOk, language, command, slicedContext,
    stdout: isOk ? "No new errors." : "",
    stderr: [...lines, ...(rest > 0 ? [`and ${rest} more`] : [])].join("\n"),
  };
}

function sliceAround({ filePath, line }: CodeError, text: string): CompilerGate["slicedContext"][number] {
  // Secrets are hidden in the whole text before it is cut, so that the excerpt is taken from the
  // hidden form.
  const lines = hideSecrets(filePath, text).split(/\r?\n/);
  const from = Math.max(0, line - 1 - linesAround);
  const snippet = lines.slice(from, line + linesAround).map((some, index) => `${from + index + 1}: ${some}`).join("\n");
  return { filePath, errorLine: line, snippet };
}
