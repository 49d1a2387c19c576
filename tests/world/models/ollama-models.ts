import type { ServerResponse } from "node:http";

/** The models that the test world's Ollama server has, and what its other paths do with them. */
export class OllamaModels {
  readonly installed = new Set(["qwen2.5-coder:7b"]);
  readonly loaded = new Set<string>();

  /** Answers false for a path that isn't about models. */
  answer(path: string, body: { model?: string; name?: string; keep_alive?: number }, response: ServerResponse): boolean {
    const model = body.model ?? body.name ?? "";
    switch (path) {
      case "/api/tags":
        respond(response, 200, { models: [...this.installed].map(describe) });
        return true;
      case "/api/ps":
        respond(response, 200, { models: [...this.loaded].map(describe) });
        return true;
      case "/api/generate":
        if (body.keep_alive === 0) this.loaded.delete(model);
        else this.loaded.add(model);
        respond(response, 200, { model, response: "", done: true });
        return true;
      case "/api/pull":
        this.#pull(model, response);
        return true;
      case "/api/delete":
        respond(response, this.installed.delete(model) ? 200 : 404, {});
        return true;
      default:
        return false;
    }
  }

  #pull(model: string, response: ServerResponse): void {
    response.writeHead(200, { "Content-Type": "application/x-ndjson" });
    if (model.startsWith("missing")) {
      response.end(`${JSON.stringify({ error: "pull model manifest: file does not exist" })}\n`);
      return;
    }
    this.installed.add(model);
    for (const completed of [0, 50, 100]) {
      response.write(`${JSON.stringify({ status: "pulling layer", total: 100, completed })}\n`);
    }
    response.end(`${JSON.stringify({ status: "success" })}\n`);
  }
}

function describe(name: string) {
  return { name, model: name, size: 4_700_000_000, size_vram: 4_700_000_000, details: { parameter_size: "7B" } };
}

function respond(response: ServerResponse, status: number, body: object): void {
  response.writeHead(status, { "Content-Type": "application/json" });
  response.end(JSON.stringify(body));
}
