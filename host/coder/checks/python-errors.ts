import { readdirSync } from "node:fs";
import { readFile } from "node:fs/promises";
import { createRequire } from "node:module";
import { basename, dirname, join } from "node:path";
import { pathToFileURL } from "node:url";
import { listRepoFiles } from "../repo-files.ts";
import type { CodeError } from "./code-error.ts";
import { LanguageServer } from "./language-server.ts";

interface PublishedDiagnostics {
  uri: string;
  version?: number;
  diagnostics: { severity?: number; message: string; range: { start: { line: number } } }[];
}

const idleMs = 5 * 60_000;
const longestCheckMs = 30_000;
const mostUsers = 30;
const isError = 1;
const aboutPackages = /^Import "[^"]*" could not be resolved/;

interface Server {
  connection: LanguageServer;
  ready: Promise<void>;
  timer: NodeJS.Timeout;
  version: number;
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
    const users = among?.size === 1 ? [] : await usersOf(folder, filePath);
    const texts = new Map([[filePath, text] as const, ...users].filter(([file]) => among?.has(file) ?? true));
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
    const ready = connection.start(folder);
    const timer = setTimeout(() => connection.end(), idleMs).unref();
    const server: Server = { connection, ready, timer, version: 0, lastCheck: ready, knowsPackages: extraPaths.length > 0 };
    this.#servers.set(folder, server);
    return server;
  }
}

async function checkTexts(server: Server, folder: string, texts: ReadonlyMap<string, string>): Promise<CodeError[]> {
  const { connection, knowsPackages } = server;
  const version = (server.version += 1);
  const files = new Map(Array.from(texts.keys(), (file) => [pathToFileURL(join(folder, file)).href, file]));
  const found = new Map<string, CodeError[]>();
  const isChecked = new Promise<void>((resolve, reject) => {
    const limit = setTimeout(() => reject(new Error("The check of the Python file took too long.")), longestCheckMs);
    connection.on<PublishedDiagnostics>("textDocument/publishDiagnostics", (news) => {
      const filePath = files.get(news.uri);
      // Without a version, it only takes back what it told of a closed file.
      if (!filePath || news.version !== version) return;
      const errors = news.diagnostics.filter(({ severity, message }) => severity === isError && (knowsPackages || !aboutPackages.test(message)));
      found.set(filePath, errors.map(({ message, range }) => ({ filePath, line: range.start.line + 1, message })));
      if (found.size < files.size) return;
      clearTimeout(limit);
      resolve();
    });
  });
  for (const [uri, file] of files) connection.tell("textDocument/didOpen", { textDocument: { uri, languageId: "python", version, text: texts.get(file) } });
  await isChecked.finally(() => {
    for (const uri of files.keys()) connection.tell("textDocument/didClose", { textDocument: { uri } });
  });
  return [...found.values()].flat();
}

/** The files that import it, with their texts. */
async function usersOf(folder: string, filePath: string): Promise<[file: string, text: string][]> {
  const name = basename(filePath, ".py") === "__init__" ? basename(dirname(filePath)) : basename(filePath, ".py");
  const imports = new RegExp(`^[ \\t]*(?:from|import)\\b.*(?<!\\w)${name.replace(/\W/g, ".")}(?!\\w)`, "m");
  const others = (await listRepoFiles(folder)).filter((file) => file.endsWith(".py") && file !== filePath);
  const texts = await Promise.all(others.map(async (file): Promise<[string, string]> => [file, await readFile(join(folder, file), "utf8").catch(() => "")]));
  return texts.filter(([, text]) => imports.test(text)).slice(0, mostUsers);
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
