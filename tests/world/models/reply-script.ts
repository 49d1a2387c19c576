import { readingIn, type Readings } from "./reads-as.ts";

/** What a model of the test world answers to one request. */
export interface ScriptedReply {
  /** The pieces that arrive one after the other. */
  pieces: string[];
  /** Only a request that holds these words gets it: where several ask at once, their order is chance. */
  to?: string;
  /** An inline JPEG in base64, from a model that draws. */
  picture?: string;
  inputTokens: number;
  outputTokens: number;
  /** An error status instead of a reply; the first piece is then the error's text. */
  status?: number;
  headers?: Record<string, string>;
  pauseMs?: number;
  /** The model says nothing before then. */
  thinksUntil?: Promise<unknown>;
  /** The connection breaks after the last piece, before the end that the protocol asks for. */
  isCutOff?: boolean;
  /** The model has reached the longest reply that it may write. */
  isCutShort?: boolean;
}

/** A request as a model got it. */
export interface ModelRequest {
  provider: string;
  path: string;
  headers: Record<string, string | string[] | undefined>;
  body: unknown;
}

/** How the studio begins when it asks on its own: whether the owner wants a step, what his message says, what kind of task it is, and whether an answer is true. */
const secondLook = "You check one step of an assistant";
const claims = "You compare the answer of an assistant with its steps";
const reading = "An owner writes to the assistant";
const kindOfTask = "You are Vyra Bot's Semantic Task-Intent Classifier";

/** Replies without an addressee are given in order, whichever provider is asked; what was asked is kept. */
export class ReplyScript {
  readonly requests: ModelRequest[] = [];
  /** What the studio asks on its own takes no reply from the script. */
  readonly secondLooks: string[] = [];
  /** What the answer is, by all that was asked. */
  answerSecondLook: (asked: string) => { asked: boolean; pays?: boolean; again?: boolean; unasked?: string; deed?: string; reads?: number[] } = () => ({ asked: true });
  readings: Readings = {};
  /** What a model says that goes by what it has read, once the script is at its end. */
  answerNext: ((read: string) => string) | undefined;
  /** What an answer says beyond its steps, and whether it tells what has gone wrong. */
  answersClaims: (asked: string) => { unshown?: string; admits?: boolean; fails?: boolean } = () => ({ admits: true });
  readonly #replies: ScriptedReply[] = [];

  say(text: string, details: Partial<ScriptedReply> = {}): this {
    const pieces = text.match(/\s*\S+/g) ?? [text];
    this.#replies.push({ pieces, inputTokens: 20, outputTokens: pieces.length, ...details });
    return this;
  }

  fail(status: number, message: string, headers: Record<string, string> = {}): this {
    return this.say(message, { pieces: [message], status, headers });
  }

  next(request: ModelRequest): ScriptedReply {
    const asked = JSON.stringify(request.body);
    const answer = this.#answerOwnQuestion(asked);
    if (answer) return { pieces: [answer], inputTokens: 20, outputTokens: 5 };
    this.requests.push(request);
    const addressed = this.#replies.findIndex(({ to }) => to !== undefined && asked.includes(to));
    const index = addressed < 0 ? this.#replies.findIndex(({ to }) => to === undefined) : addressed;
    const [reply] = index < 0 ? [] : this.#replies.splice(index, 1);
    if (!reply && this.answerNext) return { pieces: [this.answerNext(asked)], inputTokens: 20, outputTokens: 5 };
    return reply ?? { pieces: ["The script holds no further reply."], status: 500, inputTokens: 0, outputTokens: 0 };
  }

  /** "" where it is none. */
  #answerOwnQuestion(asked: string): string {
    if (asked.includes(reading)) return readingIn(asked, this.readings);
    // The studio's own guess stands.
    if (asked.includes(kindOfTask)) return "{}";
    if (asked.includes(claims)) return JSON.stringify(this.answersClaims(asked));
    if (!asked.includes(secondLook)) return "";
    this.secondLooks.push(asked);
    return JSON.stringify(this.answerSecondLook(asked));
  }
}
