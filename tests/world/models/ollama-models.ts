/*
 * Keeps the state of an Ollama server in memory: which models are installed and which of them are
 * loaded. Each request is matched by method and path; the answer is written straight to the
 * response, and the returned boolean tells the caller whether it still has to handle the request.
 * A download runs on after that return and adds its model only near its end. Tests steer it
 * through the public fields and through the beginning of the model's name.
 */
import type { ServerResponse } from "node:http";
import { setTimeout as pause } from "node:timers/promises";

interface ModelRequest {
  /**
   * Either key may name the model; `model` wins where both are given.
   */
  model?: string;
  name?: string;
  keep_alive?: number;
}

/** The models that the test world's Ollama server has, and what its other paths do with them. */
export class OllamaModels {
  /**
   * Names are kept with their tag, and requests get theirs through `withTag`, so "tiny" and
   * "tiny:latest" are the same model here.
   */
  readonly installed = new Set(["qwen2.5-coder:7b"]);
  /**
   * Through requests, a model gets in here only if it is installed, and deleting it takes it out
   * of both sets.
   */
  readonly loaded = new Set<string>();
  /** Between two lines that tell how far a download is. */
  pullPauseMs = 0;
  /** Downloads stay halfway until then. */
  isRestThere: Promise<unknown> = Promise.resolve();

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
      case "GET /v1/models":
        respond(response, 200, { object: "list", data: [...this.installed].map((id) => ({ id, object: "model" })) });
        return true;
      case "GET /api/ps":
        respond(response, 200, { models: [...this.loaded].map(describe) });
        return true;
      case "POST /api/generate":
        if (!this.installed.has(model)) return notFound(model, response);
        // Only an explicit 0 unloads. A request without `keep_alive` loads the model, and loading
        // it twice changes nothing.
        if (body.keep_alive === 0) this.loaded.delete(model);
        else this.loaded.add(model);
        respond(response, 200, { model, response: "", done: true, done_reason: body.keep_alive === 0 ? "unload" : "load" });
        return true;
      case "POST /api/pull":
        // Not awaited, so the caller learns at once that the path is taken, while the lines of the
        // download still follow.
        void this.#pull(model, response);
        return true;
      case "DELETE /api/delete":
        // `delete` on a set gives false for a name that wasn't in it, which serves as the check
        // for an unknown model.
        if (!this.installed.delete(model)) return notFound(model, response);
        this.loaded.delete(model);
        response.writeHead(200).end();
        return true;
      default:
        return false;
    }
  }

  /** A model whose name begins with "missing" exists nowhere; the download of one with "broken" never ends well. */
  async #pull(model: string, response: ServerResponse): Promise<void> {
    response.writeHead(200, { "Content-Type": "application/x-ndjson" });
    const write = async (line: object) => {
      response.write(`${JSON.stringify(line)}\n`);
      if (this.pullPauseMs) await pause(this.pullPauseMs);
    };
    await write({ status: "pulling manifest" });
    if (model.startsWith("missing")) {
      // The status 200 has already gone out with the first line, so the failure can only be told
      // in a line of the stream.
      await write({ error: "pull model manifest: file does not exist" });
      return void response.end();
    }
    const layer = { status: "pulling 60e05f210007", digest: "sha256:60e05f210007", total: 1024 ** 3 };
    await write(layer);
    await write({ ...layer, completed: 1024 ** 3 / 2 });
    // Waits after the line that reports half of the bytes, 536870912 of 1073741824. A test that
    // holds this promise back can look at a half finished download.
    await this.isRestThere;
    // Ends with neither an error nor a success line, and the model isn't installed.
    if (model.startsWith("broken")) return void response.end();
    await write({ ...layer, completed: 1024 ** 3 });
    // A client that has hung up by now has cancelled the download, so the model stays uninstalled.
    if (response.destroyed) return;
    for (const status of ["verifying sha256 digest", "writing manifest"]) await write({ status });
    // Added before the success line is written, so a client that asks for the list on seeing that
    // line finds the model.
    this.installed.add(model);
    await write({ status: "success" });
    response.end();
  }
}

function withTag(name: string): string {
  return name.includes(":") ? name : `${name}:latest`;
}

function describe(name: string) {
  return { name, model: name, size: 4_700_000_000, size_vram: 4_700_000_000, details: { parameter_size: "7B" } };
}

/**
 * Gives true because the path was handled, though the model is missing; `answer` can so return it
 * directly.
 */
function notFound(model: string, response: ServerResponse): true {
  respond(response, 404, { error: `model '${model}' not found` });
  return true;
}

function respond(response: ServerResponse, status: number, body: object): void {
  response.writeHead(status, { "Content-Type": "application/json; charset=utf-8" });
  response.end(JSON.stringify(body));
}
