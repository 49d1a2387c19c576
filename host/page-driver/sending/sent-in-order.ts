import type { Protocol } from "devtools-protocol";
import { contentsOf } from "#common/net/request-contents.ts";
import { bodyOf } from "./request-body.ts";
import { placeOf } from "./request-likeness.ts";

type Tell = (isAllowed: boolean) => void;

/**
 * Keeps in order what a page sends over and over, such as a draft at each letter: some of it waits for an answer while the rest needs none, and the newest
 * text has to be the last to arrive.
 */
export class SentInOrder {
  /** By kind, until the last one has its answer. */
  readonly #last = new Map<string, Promise<void>>();

  /** To be called as a request is stopped. Gives back what to call with its answer: it leaves once those before it have theirs. */
  queue(request: Protocol.Network.Request, tell: Tell): Tell {
    if (request.method === "GET" || request.method === "OPTIONS") return tell;
    const kind = kindOf(request);
    const before = this.#last.get(kind);
    let end = () => {};
    const answered = new Promise<void>((resolve) => (end = resolve));
    this.#last.set(kind, answered);
    const finish = () => {
      if (this.#last.get(kind) === answered) this.#last.delete(kind);
      end();
    };
    return (isAllowed) => {
      if (!isAllowed || !before) tell(isAllowed);
      if (before) void before.then(() => isAllowed && tell(true)).then(finish);
      else finish();
    };
  }
}

/** Many an app has one place for all that it asks and does: there, the names of what is told differ. */
function kindOf(request: Protocol.Network.Request): string {
  const contents = contentsOf(bodyOf(request));
  const document = typeof contents === "object" && contents !== null && "query" in contents ? contents.query : "";
  return [placeOf(request), document, ...new Set(namesIn(contents))].join("\n");
}

function namesIn(value: unknown): string[] {
  return typeof value === "object" && value !== null ? Object.entries(value).flatMap(([name, inner]) => [Array.isArray(value) ? "" : name, ...namesIn(inner)]) : [];
}
