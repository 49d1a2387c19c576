import type { DevToolsSession } from "../browser/page-session.ts";
import { characterKeys } from "./character-keys.ts";
import { Hand, type LostPresses } from "./hand.ts";
import type { PageDocument } from "./page-document.ts";
import type { PageHands } from "./page-hands.ts";

type InputRequest = Parameters<PageHands["perform"]>[0];
type InputReply = Awaited<ReturnType<PageHands["perform"]>>;
type KeyCheck = () => Promise<void>;

/** At a person's pace a longer text takes more time than a step has. */
const longestTyped = 1000;
/** A page may take each key slowly, as on a busy computer. What is left by then goes in at once. */
const longestTypingMs = 12_000;
const selectAllModifier = process.platform === "darwin" ? { meta: true } : { control: true };

/** Clicks and types in one page as a person would, one request after the other. */
export class AgentInput {
  readonly #session: DevToolsSession;
  readonly #document: PageDocument;
  readonly #presses: LostPresses;
  #cancelling = new AbortController();
  #unfinished = 0;
  #last: Promise<unknown> = Promise.resolve();

  constructor(session: DevToolsSession, document: PageDocument, presses: LostPresses) {
    this.#session = session;
    this.#document = document;
    this.#presses = presses;
  }

  get signal(): AbortSignal {
    return this.#cancelling.signal;
  }

  async perform(request: InputRequest, checkBeforeKey: KeyCheck = async () => {}): Promise<InputReply> {
    const cancelled = this.#cancelling.signal;
    const reply = this.#last.then(() => {
      const hand = new Hand(this.#session, this.#document, this.#presses, cancelled);
      return performInput(hand, request, cancelled, checkBeforeKey);
    });
    this.#last = reply;
    this.#unfinished++;
    await reply;
    this.#unfinished--;
    return reply;
  }

  /** Also ends what still waits for its turn. */
  cancel(): boolean {
    this.#cancelling.abort();
    this.#cancelling = new AbortController();
    return this.#unfinished > 0;
  }
}

async function performInput(
  hand: Hand,
  request: InputRequest,
  cancelled: AbortSignal,
  checkBeforeKey: KeyCheck,
): Promise<InputReply> {
  let error: string | undefined;
  try {
    const { x, y, isDouble } = request;
    if (x !== undefined && y !== undefined) await hand.click(x, y, isDouble);
    if (request.kind === "type") await type(hand, request, checkBeforeKey);
  } catch (stopped) {
    error = stopped instanceof Error ? stopped.message : String(stopped);
  }
  hand.withdraw();
  if (cancelled.aborted) return { ok: false, cancelled: true };
  return error === undefined ? { ok: true } : { ok: false, error };
}

async function type(
  hand: Hand,
  { text = "", clearFirst, submit, humanJitter, hasSoftBreaks }: InputRequest,
  checkBeforeKey: KeyCheck,
): Promise<void> {
  await hand.pause(45, 39);
  if (clearFirst !== false) {
    await checkBeforeKey();
    await hand.pressKey({ key: "a", code: "KeyA", keyCode: 65 }, selectAllModifier);
    await hand.pause(18, 14);
    await hand.pressKey({ key: "Backspace", code: "Backspace", keyCode: 8 });
    await hand.pause(25, 19);
  }
  const plainText = text.replace(/\r\n?/g, "\n");
  // For a line break, Enter would send off half a message, and "\n" alone leaves the cursor in the line before.
  const isLong = plainText.length > longestTyped;
  const isWhole = isLong || (plainText.includes("\n") && !hasSoftBreaks);
  let parts = isLong && hasSoftBreaks ? plainText.split(/(\n)/) : isWhole ? [plainText] : [...plainText];
  let isSlow = false;
  const startedAt = performance.now();
  while (parts.length > 0) {
    if (!isSlow && performance.now() - startedAt > longestTypingMs) {
      isSlow = true;
      parts = parts.join("").split(/(\n)/);
    }
    const character = parts.shift() ?? "";
    const key = characterKeys.get(character);
    await checkBeforeKey();
    if (hasSoftBreaks && character === "\n") await hand.pressKey({ key: "Enter", code: "Enter", keyCode: 13 }, { shift: true });
    else await (key ? hand.pressKey(key, { shift: key.isShifted }) : hand.insert(character));
    await (humanJitter === false ? hand.pause(14) : hand.pause(35, 50));
  }
  if (submit) {
    await hand.pause(60, 49);
    await checkBeforeKey();
    await hand.pressKey({ key: "Enter", code: "Enter", keyCode: 13 });
  }
}
