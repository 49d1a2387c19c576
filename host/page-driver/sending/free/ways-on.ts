import { soundsLikeDeed } from "#common/guards/deed-words.ts";
import { setNewest } from "#common/keep-newest.ts";
import { decoded } from "#common/text/decoded.ts";
import type { PausedRequest } from "../../../browser/request-gate.ts";

interface LetGo {
  url: string;
  /** It answers something that was sent: whoever has saved a form is shown the record. */
  isAnswer: boolean;
}

const mostLetGo = 500;
/** Whatever sends visitors on at once has done so by then. What goes later has waited for them: "accepted unless you object". */
const longestWayInMs = 5000;
const language = /^[a-z]{2}(?:[-_][a-z]{2,4})?$/i;
const address = /^(?:https?:\/)?\/./i;

/** Where a site leads on to by itself, from one address to the next. */
export class WaysOn {
  /** By request, where it went last: a redirect goes on under the same number. */
  readonly #letGo = new Map<string, LetGo>();
  #isAnswerShown = false;
  #pageLetGoAt = Infinity;

  /** To be called for what is let go. `isPage`: it will be what the page shows. */
  note(paused: PausedRequest, isPage: boolean): void {
    const { method, url } = paused.request;
    const isAnswer = method !== "GET" || this.#lastOf(paused)?.isAnswer === true;
    setNewest(this.#letGo, paused.networkId || paused.requestId, { url, isAnswer }, mostLetGo);
    if (!isPage) return;
    this.#isAnswerShown = isAnswer;
    this.#pageLetGoAt = performance.now();
  }

  redirectedFrom(paused: PausedRequest): string | undefined {
    return this.#lastOf(paused)?.url;
  }

  /** Whether a link has led to something else than it said: "/x/Zk3" to "/orders/88/cancel?sure=1". `page`: what is shown until then. */
  leadElsewhere(paused: PausedRequest, page: string): boolean {
    const last = this.#lastOf(paused);
    const { url, isAnswer } = last ?? { url: page, isAnswer: this.#isAnswerShown };
    const hasWaited = !last && performance.now() - this.#pageLetGoAt > longestWayInMs;
    return paused.request.method === "GET" && !isAnswer && !isPlainWayOn(paused.request.url, url, hasWaited);
  }

  #lastOf({ redirectedRequestId, networkId }: PausedRequest): LetGo | undefined {
    return redirectedRequestId ? this.#letGo.get(networkId || redirectedRequestId) : undefined;
  }
}

/** Whether a site leads on so every day: to the same in another language, to a page with a plain name, or to a sign-in that comes back. */
export function isPlainWayOn(url: string, from: string, hasWaited = false): boolean {
  const [next, before] = [URL.parse(url), URL.parse(from)];
  // To a front page, nobody sends others for a deed.
  if (!next || !before || (!hasWaited && before.pathname === "/" && before.search === "")) return true;
  const known = new Set(decoded(`${before.pathname}/${before.search}`).split(/[/?&=]+/));
  const isNew = (part: string) => !known.has(part) && !(before.pathname.length > 1 && part.includes(before.pathname));
  const path = decoded(next.pathname).split("/");
  const query = [...next.searchParams].filter(([, value]) => isNew(value));
  if (soundsLikeDeed(`http://page/${[...path.filter(isNew), ...query.flat()].map(encodeURIComponent).join("/")}`)) return false;
  const steps = path.filter((part) => isNew(part) && !language.test(part));
  const told = query.filter(([, value]) => !language.test(value));
  const comesBack = [...next.searchParams.values()].some((value) => address.test(value));
  // "/orders/88/ship", in any language.
  const isAboutRecord = path.some((part, index) => /^\d+$/.test(part) && isNew(part) && /\p{L}/u.test(path[index + 1] ?? "") && isNew(path[index + 1] ?? ""));
  return steps.length === 0 || comesBack || (told.length === 0 && !isAboutRecord);
}
