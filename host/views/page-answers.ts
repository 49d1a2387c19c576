import type { DevToolsSession } from "../browser/page-session.ts";

/** A request of the page's own scripts, with what came back. */
export interface PageAnswer {
  method: string;
  url: string;
  postData: string;
  status: number;
  /** "" for what is no text, and for what the browser doesn't have any more. */
  body: string;
}

type AnsweredRequest = Omit<PageAnswer, "body"> & { requestId: string };

const most = 60;
const longestPost = 100_000;

/** What a page's back end has told it since it began. The texts are with the browser until somebody asks. */
export class PageAnswers {
  readonly #session: DevToolsSession;
  #requests: AnsweredRequest[] = [];

  constructor(session: DevToolsSession) {
    this.#session = session;
    const open = new Map<string, AnsweredRequest>();
    session.on("Network.requestWillBeSent", ({ requestId, request: { method, url, postData = "" }, type }) => {
      if ((type !== "XHR" && type !== "Fetch") || !url.startsWith("http")) return;
      open.set(requestId, { requestId, method, url, postData: postData.length > longestPost ? "" : postData, status: 0 });
    });
    session.on("Network.responseReceived", ({ requestId, response: { status } }) => {
      const request = open.get(requestId);
      if (request) request.status = status;
    });
    session.on("Network.loadingFinished", ({ requestId }) => {
      const request = open.get(requestId);
      if (request) this.#requests = [...this.#requests.slice(1 - most), request];
      open.delete(requestId);
    });
    session.on("Network.loadingFailed", ({ requestId }) => open.delete(requestId));
    session.on("Page.frameNavigated", ({ frame }) => {
      if (!frame.parentId) this.#requests = [];
    });
  }

  /** The newest first. */
  list(): Promise<PageAnswer[]> {
    return Promise.all(this.#requests.toReversed().map(async ({ requestId, ...request }) => {
      const answer = await this.#session.send("Network.getResponseBody", { requestId }).catch(() => null);
      return { ...request, body: answer && !answer.base64Encoded ? answer.body : "" };
    }));
  }
}
