import { createRequire } from "node:module";
import { join } from "node:path";
import { pathToFileURL } from "node:url";
import type { CodeError } from "./code-error.ts";
import { LanguageServer } from "./language-server.ts";

interface PublishedDiagnostics {
  uri: string;
  version?: number;
  diagnostics: { severity?: number; message: string; range: { start: { line: number } } }[];
}

const idleMs = 5 * 60_000;
const longestCheckMs = 30_000;
const isError = 1;
/** What is installed for the project only its own environment knows. */
const aboutPackages = /^Import "[^"]*" could not be resolved/;

interface Server {
  connection: LanguageServer;
  ready: Promise<void>;
  timer: NodeJS.Timeout;
  version: number;
}

/** What a type checker finds in Python files, also in texts that no file holds yet. */
export class PythonErrors {
  readonly #servers = new Map<string, Server>();

  async find(folder: string, filePath: string, text: string): Promise<CodeError[]> {
    const server = this.#serverFor(folder);
    await server.ready;
    const uri = pathToFileURL(join(folder, filePath)).href;
    const version = (server.version += 1);
    const published = new Promise<PublishedDiagnostics["diagnostics"]>((resolve, reject) => {
      const limit = setTimeout(() => reject(new Error("The check of the Python file took too long.")), longestCheckMs);
      server.connection.on<PublishedDiagnostics>("textDocument/publishDiagnostics", (news) => {
        if (decodeURIComponent(news.uri) !== decodeURIComponent(uri) || (news.version ?? version) !== version) return;
        clearTimeout(limit);
        resolve(news.diagnostics);
      });
    });
    server.connection.tell("textDocument/didOpen", { textDocument: { uri, languageId: "python", version, text } });
    const diagnostics = await published.finally(() => server.connection.tell("textDocument/didClose", { textDocument: { uri } }));
    return diagnostics
      .filter(({ severity, message }) => severity === isError && !aboutPackages.test(message))
      .map(({ message, range }) => ({ filePath, line: range.start.line + 1, message }));
  }

  close(): void {
    for (const folder of this.#servers.keys()) this.#forget(folder);
  }

  #serverFor(folder: string): Server {
    const known = this.#servers.get(folder);
    clearTimeout(known?.timer);
    const timer = setTimeout(() => this.#forget(folder), idleMs).unref();
    if (known) {
      known.timer = timer;
      return known;
    }
    const program = createRequire(import.meta.url).resolve("pyright/langserver.index.js");
    const connection = new LanguageServer(process.execPath, [program, "--stdio"], folder);
    const server = { connection, ready: connection.start(folder), timer, version: 0 };
    this.#servers.set(folder, server);
    return server;
  }

  #forget(folder: string): void {
    const server = this.#servers.get(folder);
    clearTimeout(server?.timer);
    server?.connection.end();
    this.#servers.delete(folder);
  }
}
