/*
 * Takes questions from visitors of a website over HTTP, passes each to a studio window that has
 * offered to answer, and sends the window's reply back. A window joins and leaves through the
 * operations of family; the newest one that still serves gets the questions. The database keeps
 * the questions with their answers, and the limits per day are counted from the same rows. Open
 * questions live in memory, each with a function that ends its wait, be it by a reply, a timeout
 * or the window's leaving.
 */
import { createHash, randomBytes } from "node:crypto";
import type { IncomingMessage, ServerResponse } from "node:http";
import type { Database } from "node-sqlite3-wasm";
import { z } from "zod";
import { createId } from "#common/ids.ts";
import type { AnsweredWebsiteQuestion, WebsiteChatOperations, WebsiteQuestion } from "#common/operations/website-chat-operations.ts";
import { readBody } from "../../bridge/programs/program-request.ts";
import type { OperationFamily, PageWindow } from "../../operations/operation-family.ts";
import type { OpenRoute } from "../door/door-server.ts";
import { isForVisitors, sendVisitorPage } from "./visitor-page.ts";

/**
 * Only a missing or blank message makes a question invalid. A wrong botId or pageUrl becomes "",
 * and a long pageUrl is cut to 500 letters.
 */
const questionSchema = z.object({
  botId: z.string().max(200).catch(""),
  message: z.string().trim().min(1),
  pageUrl: z.string().catch("").transform((address) => address.slice(0, 500)),
});

const longestQuestion = 1000;
/** The owner pays for each answer. */
const mostOfOneVisitor = 20;
const mostOfAll = 300;
const mostAtOnce = 3;
/**
 * Must stay above mostOfAll, since the daily limits count the stored rows.
 */
const mostKept = 1000;
const longestWaitMs = 90_000;

const another = "or contact us in another way.";
const nobody = `Nobody can answer here at the moment. Please try again later, ${another}`;

interface OpenQuestion {
  window: PageWindow;
  /**
   * Null means that no reply came.
   */
  answer(reply: string | null): void;
}

/**
 * Where visitors of the owner's website ask his assistant. They reach nothing else: what they write goes to the one window that answers them,
 * and only its words come back.
 */
export class VisitorDesk {
  readonly #database: Database;
  readonly #windows: PageWindow[] = [];
  readonly #open = new Map<string, OpenQuestion>();
  /** Nobody can find out later from which address a question came. */
  readonly #salt = randomBytes(16);

  constructor(database: Database) {
    this.#database = database;
  }

  readonly routes: readonly OpenRoute[] = [
    { methods: ["GET"], path: "/", isMeant: isForVisitors, handle: sendVisitorPage },
    { methods: ["POST", "OPTIONS"], path: "/api/embed/chat", isForAnySite: true, handle: (request, response) => this.#handle(request, response) },
  ];

  readonly family: OperationFamily = (window) => {
    const operations: WebsiteChatOperations = {
      websiteChatServe: async ({ isServing }) => (isServing ? this.#serve(window) : this.#leave(window)),
      websiteChatAnswer: async ({ id, reply }) => {
        const question = this.#open.get(id);
        // A window can answer only what was sent to it. An id that is already answered or timed
        // out is no longer in the map, so a late reply does nothing.
        if (question?.window === window) question.answer(reply);
      },
      websiteChatList: async () => this.#list(),
      websiteChatForget: async () => void this.#database.run("DELETE FROM visitor_questions"),
    };
    return operations;
  };

  #serve(window: PageWindow): void {
    // Serving twice must not list the window twice, for #leave takes out one entry only.
    if (this.#windows.includes(window)) return;
    this.#windows.push(window);
    window.onClosed(() => this.#leave(window));
  }

  /**
   * May run repeatedly for one window, by its own wish and again when it closes; then it finds
   * nothing left to do.
   */
  #leave(window: PageWindow): void {
    const index = this.#windows.indexOf(window);
    if (index >= 0) this.#windows.splice(index, 1);
    for (const question of this.#open.values()) if (question.window === window) question.answer(null);
  }

  async #handle(request: IncomingMessage, response: ServerResponse): Promise<void> {
    response.setHeader("access-control-allow-origin", "*").setHeader("cache-control", "no-store");
    if (request.method === "OPTIONS") {
      // The browser asks this before it posts JSON from another site, and may remember the answer
      // for a day.
      return void response.writeHead(204, { "access-control-allow-headers": "content-type", "access-control-allow-methods": "POST", "access-control-max-age": "86400" }).end();
    }
    const { data: asked } = questionSchema.safeParse(await readBody(request));
    const reply = asked ? await this.#ask(asked, addressOf(request)) : "Please write a question.";
    // Refusals come as a 200 too, because each reply is a sentence to show to the visitor.
    response.writeHead(200, { "content-type": "application/json" }).end(JSON.stringify({ reply }));
  }

  async #ask({ botId, message, pageUrl }: z.infer<typeof questionSchema>, address: string): Promise<string> {
    const window = this.#windows.at(-1);
    if (!window) return nobody;
    if (message.length > longestQuestion) return `Please ask in fewer words: ${longestQuestion} letters at most.`;
    // The same address gives the same 16 hex digits as long as this desk lives, which is enough to
    // count by.
    const visitor = createHash("sha256").update(this.#salt).update(address).digest("hex").slice(0, 16);
    const dayBefore = Date.now() - 24 * 60 * 60_000;
    // The comparison gives 1 or 0 for each row, so total adds up the visitor's own questions: of 5
    // rows in the last 24 hours with 2 of his, all is 5 and own is 2.
    const { all = 0, own = 0 } = this.#database.get("SELECT count(*) AS 'all', total(visitor = ?) AS own FROM visitor_questions WHERE at > ?", [visitor, dayBefore]) ?? {};
    if (Number(own) >= mostOfOneVisitor || Number(all) >= mostOfAll) return `That's all I can answer today. Please come back tomorrow, ${another}`;
    // Nothing is awaited from here until #answerOf has noted the question, so requests that arrive
    // together can't exceed the limit. Whoever is refused here isn't stored and loses none of his
    // 20.
    if (this.#open.size >= mostAtOnce) return "Others are asking at this moment. Please try again in a minute.";

    // Stored before the answer is known, so a question without a reply counts towards the limits
    // as well.
    const { lastInsertRowid: number } = this.#database.run("INSERT INTO visitor_questions (at, visitor, page_url, question) VALUES (?, ?, ?, ?)", [Date.now(), visitor, pageUrl, message]);
    // After row 1005, rows up to 5 go, and at most 1000 stay.
    this.#database.run("DELETE FROM visitor_questions WHERE number <= ?", [Number(number) - mostKept]);
    const answer = await this.#answerOf(window, { botId, message });
    if (answer) this.#database.run("UPDATE visitor_questions SET answer = ? WHERE number = ?", [answer, number]);
    // An empty reply is treated like none.
    return answer || nobody;
  }

  #answerOf(window: PageWindow, asked: Omit<WebsiteQuestion, "id">): Promise<string | null> {
    const id = createId("visitor", 8);
    return new Promise((resolve) => {
      // Ends the question for good, whoever calls it: the timer, the studio's reply or the
      // window's leaving.
      const answer = (reply: string | null) => {
        clearTimeout(timer);
        this.#open.delete(id);
        resolve(reply);
      };
      const timer = setTimeout(() => answer(null), longestWaitMs).unref();
      // Must come before sendEvent, as the window may answer while the event is still being sent.
      this.#open.set(id, { window, answer });
      window.sendEvent("onWebsiteQuestion", { id, ...asked });
    });
  }

  #list(): AnsweredWebsiteQuestion[] {
    return this.#database.all("SELECT at, page_url, question, answer FROM visitor_questions ORDER BY number DESC").map((row) => (
      { at: Number(row["at"]), pageUrl: String(row["page_url"]), question: String(row["question"]), answer: String(row["answer"]) }
    ));
  }
}

/** A tunnel ends on this computer, and says for whom it asks. Nobody else is believed. */
function addressOf({ headers, socket: { remoteAddress = "", localAddress } }: IncomingMessage): string {
  const told = headers["cf-connecting-ip"];
  // The header counts only when both ends of the connection have the same address, as with a
  // program on this computer. Below, 2001:db8:1:2:3::9 becomes 2001:db8:1:2, while an address with
  // dots stays whole.
  const address = remoteAddress === localAddress && typeof told === "string" ? told : remoteAddress;
  // A household has a whole range of the long ones.
  return address.includes(".") ? address : address.split(":").slice(0, 4).join(":");
}
