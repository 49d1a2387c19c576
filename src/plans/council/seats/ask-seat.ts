/*
 * Puts one question to one reviewer and brings the answer into a common result, whichever way the
 * reviewer is reached. `askSeat` scrubs the texts for cloud seats, checks for a stop and for the
 * local-only setting, and then picks the route by backend: a web chat, an API or an Ollama server.
 * Each route gives a text, a failure with its reason, or `cancelled`. The order matters: whatever
 * goes out has passed the scrubbing and both checks first.
 */
import type { ConsultOutcome } from "#agent/consult/consult-types.ts";
import { anySignal } from "#common/any-signal.ts";
import { scrubSensitiveText } from "#common/guards/data-safety/scrub-sensitive-text.ts";
import { reasonOf } from "#common/text/reason-of.ts";
import { askReviewer } from "#models/clients/ask-reviewer.ts";
import { endCutShort } from "#models/clients/reply-ending.ts";
import { localModelHost } from "#models/local/local-model-host.ts";
import { webAiConsult } from "#platform/ports.ts";
import type { ProviderId } from "#settings/app-settings.ts";
import { isLocalOnly } from "#settings/chosen-model.ts";
import { loadSettings } from "#settings/settings-store.ts";
import { isProvider } from "../../reviews/reviewer/reviewer-target.ts";
import type { CouncilTarget } from "../council-types.ts";
import { councilPrefs } from "../targets/council-prefs.ts";
import { webAiProviderOf } from "../targets/seat-sources.ts";
import { cancelled, failed, runOllamaCouncilLeg, type CouncilLegCallResult, type SeatMessage } from "./ollama-seat.ts";
import { isCloudSeat, serverAddressOf, staysWithOwner } from "./seat-privacy.ts";

interface SeatQuestion {
  target: CouncilTarget;
  system: string;
  /** The last one is the question. */
  messages: readonly SeatMessage[];
  /** The answer is one JSON object. */
  format?: "json";
  /**
   * This and the company are used by the web chat route only.
   */
  sessionId?: string;
  companyEntityId?: string;
  /**
   * The owner's stop. The time limit for API calls is a signal of its own, so the two can be told
   * apart afterwards.
   */
  signal?: AbortSignal;
  /** The model has been loaded, and begins to read. */
  onLoaded?: () => void;
  /** A web chat wants to see its owner; false once it goes on. */
  onWaitingForOwner?: (isWaiting: boolean) => void;
}

/** Thinking hard about a long plan takes minutes. */
const longestAnswerMs = 300_000;

/** Asks any reviewer, wherever it runs. Never rejects. */
export async function askSeat(asked: SeatQuestion): Promise<CouncilLegCallResult> {
  // Done before the route is chosen, so no branch below has to think of it; they must use
  // `question`, not `asked`.
  const question = isCloudSeat(asked.target) ? withoutSecrets(asked) : asked;
  const { target, system, messages, format, signal, onLoaded } = question;
  const { backend } = target;
  const settings = loadSettings();
  const prefs = councilPrefs.getState();
  if (signal?.aborted) return cancelled;
  // Stands before the switch and so holds for each backend, web chats included. The seat is
  // refused before any text leaves.
  if (isLocalOnly(settings) && !staysWithOwner(target, prefs)) return failed("The settings allow local models only.");
  // Seats without a server address of their own fall back to the local Ollama endpoint. Only the
  // self-hosted and the Ollama branches use the value.
  const address = serverAddressOf(backend, prefs) ?? localModelHost.getProfile().ollamaEndpoint;
  switch (backend) {
    case "web_ai":
      return askWebChat(question);
    case "self_hosted_openai":
      // A missing token becomes an empty text, so a server that asks for none can be used as well.
      return askOverApi(question, { provider: "local", baseUrl: address, apiKey: settings.councilServerToken ?? "" });
    case "local_ollama":
    case "lan_ollama":
      // Ollama takes the conversation as separate messages, with the system text as the first. The
      // other routes flatten it with `asOneText`.
      return runOllamaCouncilLeg({ target, address, messages: [{ role: "system", content: system }, ...messages], format, signal, onLoaded });
    default:
      // What remains is either a provider known from the settings or a backend that nothing here
      // can reach, which gives a failure and no exception.
      return isProvider(backend) ? askOverApi(question, { provider: backend }) : failed("This reviewer isn't connected.");
  }
}

/**
 * Returns a copy, so the caller's question keeps its full texts. The earlier messages are scrubbed
 * as well as the last, for they are sent along.
 */
function withoutSecrets(question: SeatQuestion): SeatQuestion {
  const clean = (text: string) => scrubSensitiveText(text).scrubbedText;
  const messages = question.messages.map((message) => ({ ...message, content: clean(message.content) }));
  return { ...question, system: clean(question.system), messages };
}

async function askOverApi(
  { target, system, messages, format, signal }: SeatQuestion, access: { provider: ProviderId; baseUrl?: string; apiKey?: string },
): Promise<CouncilLegCallResult> {
  // Kept in a variable, because after a failure `limit.aborted` tells a timeout from another
  // error.
  const limit = AbortSignal.timeout(longestAnswerMs);
  const answer = await askReviewer({
    ...access,
    model: target.modelId,
    system,
    prompt: asOneText(messages),
    thinkingLevel: target.thinkingLevel,
    signal: anySignal(limit, signal),
  });
  // Checked before the answer, so a stop counts as a stop even if a text or an error came in at
  // the same time.
  if (signal?.aborted) return cancelled;
  // Only free text that was cut short gets an ending. JSON goes back as it came, since its reader
  // expects nothing but the object.
  if (answer.ok) return { ok: true, text: answer.isCutShort && !format ? endCutShort(answer.text) : answer.text, status: "done" };
  // 300,000 ms divided by 60,000 gives "No answer within 5 minutes."
  return failed(limit.aborted ? `No answer within ${longestAnswerMs / 60_000} minutes.` : answer.error);
}

async function askWebChat(
  { target, system, messages, format, sessionId, companyEntityId, signal, onWaitingForOwner }: SeatQuestion,
): Promise<CouncilLegCallResult> {
  // The answer comes through `onOutcome`, not as the return value. If that is never called, this
  // start value leads to the "gave no answer" failure.
  let outcome: ConsultOutcome = { ok: false };
  // In a code block, the page leaves the text as it is.
  const form = format && 'Put that JSON into one code block, and nothing around it. (The VERDICT: stands in its field "verdict".)';
  // Without a JSON format `form` is undefined and drops out, so no empty paragraph is left.
  const question = [system, form, asOneText(messages)].filter(Boolean).join("\n\n");
  try {
    await webAiConsult.call({ question, siteName: webAiProviderOf(target.id) }, {
      sessionId, companyEntityId, signal, onWaitingForOwner,
      keepsNoReview: true,
      onOutcome: (came) => (outcome = came),
    });
  } catch (error) {
    outcome = { ok: false, error: reasonOf(error) };
  }
  if (signal?.aborted) return cancelled;
  const { markdown, error } = outcome;
  // The text decides, not `ok`: an outcome with empty markdown is a failure, with the page's own
  // error if there is one.
  return markdown ? { ok: true, text: markdown, status: "done" } : failed(error || `${target.label} gave no answer.`);
}

/** For reviewers that take a single text. */
function asOneText(messages: readonly SeatMessage[]): string {
  // A single message goes out bare. With "A?", "B" and "C?", the first two become "Owner: A?" and
  // "You: B" under the first heading, and "C?" stands alone under the second. The reviewer itself
  // reads the text, hence "You".
  const question = messages.at(-1)?.content ?? "";
  const earlier = messages.slice(0, -1).map(({ role, content }) => `${role === "user" ? "Owner" : "You"}: ${content}`);
  return earlier.length > 0 ? `=== EARLIER IN THIS CONVERSATION ===\n${earlier.join("\n\n")}\n\n=== THE OWNER'S QUESTION ===\n${question}` : question;
}
