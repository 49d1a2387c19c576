import type { HeldRequest } from "#common/operations/page-driver-operations.ts";
import { wordsOf } from "./refused-deeds.ts";
import { placeOf } from "./request-likeness.ts";
import { tells, type Kept } from "./set-aside.ts";

type Sent = Pick<HeldRequest, "method" | "url" | "body">;

/** Of a long text, only both ends are kept. */
const longestEnd = 5000;

/**
 * What the owner, or a look, has denied of one press. The page may keep it, and send it with whatever he presses there himself: then he is asked. Only
 * where the same code has begun it, he has pressed the same button, and means it.
 */
export class DeniedHere {
  /** By request, what has led to it. */
  readonly #ways = new Map<string, string>();
  readonly #denied = new Set<string>();
  /** What it has left in the browser, and nobody has agreed to. No button is known for that. */
  #left: readonly Kept[] = [];

  get areThere(): boolean {
    return this.#denied.size > 0 || this.#left.length > 0;
  }

  /** To be called before the owner presses something in the page. */
  noteLeft(left: readonly Kept[]): void {
    this.#left = [...this.#left, ...left];
  }

  /** To be called as he writes something: then it may be that which he goes on with. */
  forgetLeft(): void {
    this.#left = [];
  }

  /** To be called for what waits for an answer. The first is the button's own: whatever hears each press may send the same again. */
  noteWay(request: Sent, way: string): void {
    const text = textOf(request);
    if (!this.#ways.has(text)) this.#ways.set(text, way);
  }

  add(request: Sent): void {
    this.#denied.add(textOf(request));
  }

  /** He has allowed it after all. */
  delete(request: Sent): void {
    this.#denied.delete(textOf(request));
    this.#left = this.#left.filter((kept) => !tells(request, kept));
  }

  forget(): void {
    this.#ways.clear();
    this.#denied.clear();
    this.#left = [];
  }

  include(request: Sent, way: string): boolean {
    const text = textOf(request);
    return this.#left.some((kept) => tells(request, kept)) || (this.#denied.has(text) && (way === "" || way !== this.#ways.get(text)));
  }
}

/** Equal for the very same request, but for the time and for names made by chance. */
function textOf({ method, url, body }: Sent): string {
  const ends = body.length > 2 * longestEnd ? `${body.slice(0, longestEnd)} ${body.slice(-longestEnd)}` : body;
  return [placeOf({ method, url }), ...wordsOf({ method, url, body: ends })].join(" ");
}
