import type { ServerResponse } from "node:http";

interface ModelRequest {
  model?: string;
  name?: string;
  keep_alive?: number;
}

/** The models that the test world's Ollama server has, and what its other paths do with them. */
export class OllamaModels {
  readonly installed = new Set(["qwen2.5-coder:7b"]);
  readonly loaded = new Set<string>();

  /** Answers false for a path that isn't about models. */
  answer(route: string, body: ModelRequest, response: ServerResponse): boolean {
    const model = withTag(body.model ?? body.name ?? "");
    switch (route) {
      case "GET /api/version":
        respond(response, 200, { version: "0.13.0" });
        return true;
      case "GET /api/tags":
        respond(response, 200, { models: [...this.installed].map(describe) });
        return true;
      case "GET /api/ps":
        respond(response, 200, { models: [...this.loaded].map(describe) });
        return true;
      case "POST /api/generate":
        if (!this.installed.has(model)) return notFound(model, response);
        if (body.keep_alive === 0) this.loaded.delete(model);
        else this.loaded.add(model);
        respond(response, 200, { model, response: "", done: true, done_reason: body.keep_alive === 0 ? "unload" : "load" });
        return true;
      case "POST /api/pull":
        this.#pull(model, response);
        return true;
      case "DELETE /api/delete":
        if (!this.installed.delete(model)) return notFound(model, response);
        this.loaded.delete(model);
        response.writeHead(200).end();
        return true;
      default:
        return false;
    }
  }

  /** A model whose name begins with "missing" exists nowhere; the download of one with "broken" never ends well. */
  #pull(model: string, response: ServerResponse): void {
    response.writeHead(200, { "Content-Type": "application/x-ndjson" });
    const write = (line: object) => response.write(`${JSON.stringify(line)}\n`);
    write({ status: "pulling manifest" });
    if (model.startsWith("missing")) {
      write({ error: "pull model manifest: file does not exist" });
      return void response.end();
    }
    const layer = { status: "pulling 60e05f210007", digest: "sha256:60e05f210007", total: 1024 ** 3 };
    write(layer);
    write({ ...layer, completed: 1024 ** 3 / 2 });
    if (model.startsWith("broken")) return void response.end();
    write({ ...layer, completed: 1024 ** 3 });
    for (const status of ["verifying sha256 digest", "writing manifest", "success"]) write({ status });
    this.installed.add(model);
    response.end();
  }
}

function withTag(name: string): string {
  return name.includes(":") ? name : `${name}:latest`;
}

function describe(name: string) {
  return { name, model: name, size: 4_700_000_000, size_vram: 4_700_000_000, details: { parameter_size: "7B" } };
}

function notFound(model: string, response: ServerResponse): true {
  respond(response, 404, { error: `model '${model}' not found` });
  return true;
}

function respond(response: ServerResponse, status: number, body: object): void {
  response.writeHead(status, { "Content-Type": "application/json; charset=utf-8" });
  response.end(JSON.stringify(body));
}
