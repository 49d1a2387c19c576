import type { DevToolsSession } from "../../browser/page-session.ts";
import { actsWhenFetched } from "./sent-paths.ts";

interface SentRequest {
  url: string;
  method: string;
  postData?: string | undefined;
}

/** What a page has sent while it loaded. Nobody had done anything in it yet, so it only fetches what it shows. */
export class LoadingRequests {
  #sent: SentRequest[] = [];
  #isLoading = true;

  constructor(session: DevToolsSession) {
    session.on("Network.requestWillBeSent", ({ request: { url, method, postData } }) => {
      if (this.#isLoading && (method !== "GET" || actsWhenFetched(url))) this.#sent.push({ url, method, postData });
    });
    session.on("Page.loadEventFired", () => this.end());
    session.on("Page.frameNavigated", ({ frame }) => {
      if (frame.parentId) return;
      this.#sent = [];
      this.#isLoading = true;
    });
  }

  /** To be called before anybody clicks or types in the page. */
  end(): void {
    this.#isLoading = false;
  }

  /** Whether it was such a request, but for what is searched for and the place in the list. */
  hasLike({ url, method, postData }: SentRequest): boolean {
    return this.#sent.some((sent) => sent.url === url && sent.method === method && isVariant(valueOf(postData), valueOf(sent.postData)));
  }
}

function valueOf(body = ""): unknown {
  try {
    return JSON.parse(body);
  } catch {
    return body.includes("=") ? Object.fromEntries(new URLSearchParams(body)) : body;
  }
}

/** The same, with something where nothing stood, or with other numbers. */
function isVariant(now: unknown, before: unknown): boolean {
  if (before === "" || before === null) return typeof now !== "object" || now === null;
  if (typeof before !== "object" || typeof now !== "object" || now === null) return now === before || (isNumber(now) && isNumber(before));
  const names = Object.keys(now);
  return names.length === Object.keys(before).length && names.every((name) => name in before && isVariant(Reflect.get(now, name), Reflect.get(before, name)));
}

function isNumber(value: unknown): boolean {
  return /^\d+$/.test(String(value));
}
