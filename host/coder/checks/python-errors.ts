import { readdirSync } from "node:fs";
import { readFile } from "node:fs/promises";
import { createRequire } from "node:module";
import { basename, dirname, join } from "node:path";
import { pathToFileURL } from "node:url";
import { listRepoFiles } from "../repo-files.ts";
import type { CodeError } from "./code-error.ts";
import { LanguageServer } from "./language-server.ts";

interface Diagnostic {
  severity?: number;
  message: string;
  range: { start: { line: number } };
}

const idleMs = 5 * 60_000;
const mostUsers = 30;
const atOnce = 64;
const isError = 1;
const aboutPackages = /^Import "[^"]*" could not be resolved/;

interface Server {
  connection: LanguageServer;
  timer: NodeJS.Timeout;
  /** Ends when the last check has: each one changes what the server takes for the files' texts. */
  lastCheck: Promise<unknown>;
  /** Without the project's own packages at hand, nobody can tell which ones are missing. */
  knowsPackages: boolean;
}

/** What a type checker finds in a Python file and in those that use it, also in texts that no file holds yet. */
export class PythonErrors {
  readonly #servers = new Map<string, Server>();

  /** `among` are the only files to be looked at. */
  async find(folder: string, filePath: string, text: string, among?: ReadonlySet<string>): Promise<CodeError[]> {
    const isAlone = among?.size === 1 && among.has(filePath);
    const users = isAlone ? [] : await usersOf(folder, filePath);
    const texts = new Map([[filePath, text] as const, ...users.filter(([file]) => among?.has(file) ?? true)]);
    const server = this.#serverFor(folder);
    const check = server.lastCheck.then(() => checkTexts(server, folder, texts));
    server.lastCheck = check.catch(() => {});
    return check;
  }

  close(): void {
    for (const server of this.#servers.values()) server.connection.end();
  }

  #serverFor(folder: string): Server {
    const known = this.#servers.get(folder);
    if (known) {
      known.timer.refresh();
      return known;
    }
    const program = createRequire(import.meta.url).resolve("pyright/langserver.index.js");
    const extraPaths = packageFoldersOf(folder);
    const connection = new LanguageServer(process.execPath, [program, "--stdio"], {
      folder,
      settings: { python: { analysis: { extraPaths } } },
      onEnded: () => {
        clearTimeout(server.timer);
        if (this.#servers.get(folder) === server) this.#servers.delete(folder);
      },
    });
    const timer = setTimeout(() => connection.end(), idleMs).unref();
    const server: Server = { connection, timer, lastCheck: connection.start(folder), knowsPackages: extraPaths.length > 0 };
    this.#servers.set(folder, server);
    return server;
  }
}

async function checkTexts({ connection, knowsPackages }: Server, folder: string, texts: ReadonlyMap<string, string>): Promise<CodeError[]> {
  const files = Array.from(texts, ([filePath, text]) => ({ filePath, text, uri: pathToFileURL(join(folder, filePath)).href }));
  for (const { uri, text } of files) {
    connection.tell("textDocument/didOpen", { textDocument: { uri, languageId: "python", version: 1, text } });
    // Only after a change does the server look again at the files that use it.
    connection.tell("textDocument/didChange", { textDocument: { uri, version: 2 }, contentChanges: [{ text }] });
  }
  try {
    const found = await Promise.all(files.map(async ({ filePath, uri }) => {
      const { items = [] } = (await connection.ask("textDocument/diagnostic", { textDocument: { uri } })) as { items?: Diagnostic[] };
      return items
        .filter(({ severity, message }) => severity === isError && (knowsPackages || !aboutPackages.test(message)))
        .map(({ message, range }) => ({ filePath, line: range.start.line + 1, message: message.replaceAll("\u00A0", " ") }));
    }));
    return found.flat();
  } finally {
    for (const { uri } of files) connection.tell("textDocument/didClose", { textDocument: { uri } });
  }
}

/** The files that import it, with their texts. */
async function usersOf(folder: string, filePath: string): Promise<[file: string, text: string][]> {
  const name = basename(filePath, ".py") === "__init__" ? basename(dirname(filePath)) : basename(filePath, ".py");
  const imports = new RegExp(`^[ \\t]*(?:from|import)\\b.*(?<!\\w)${name.replace(/\W/g, ".")}(?!\\w)`, "m");
  const others = (await listRepoFiles(folder)).filter((file) => file.endsWith(".py") && file !== filePath);
  const users: [string, string][] = [];
  for (let start = 0; start < others.length && users.length < mostUsers; start += atOnce) {
    const some = others.slice(start, start + atOnce);
    const texts = await Promise.all(some.map(async (file): Promise<[string, string]> => [file, await readFile(join(folder, file), "utf8").catch(() => "")]));
    users.push(...texts.filter(([, text]) => imports.test(text)));
  }
  return users.slice(0, mostUsers);
}

/** Where the project's own environment keeps them. Its interpreter would tell too, but must not run just for that. */
function packageFoldersOf(folder: string): string[] {
  return [".venv", "venv", "env"].flatMap((name) => {
    const onWindows = join(folder, name, "Lib", "site-packages");
    const versions = namesIn(join(folder, name, "lib")).filter((version) => version.startsWith("python"));
    return [...versions.map((version) => join(folder, name, "lib", version, "site-packages")), onWindows].filter((path) => namesIn(path).length > 0);
  });
}

function namesIn(folder: string): string[] {
  try {
    return readdirSync(folder);
  } catch {
    return [];
  }
}
