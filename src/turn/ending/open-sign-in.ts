import { dockedBrowserAgent } from "#agent/browser/core/docked-browser-agent.ts";
import { callInPage } from "#agent/browser/page/script-methods.ts";
import { wordsIn } from "#common/text/words-in.ts";
import { browserToolFacts } from "#common/tools/browser-tools.ts";
import { namesSite } from "#conversation/limits/lease-origins.ts";
import type { ChatMessage } from "#conversation/session/chat-types.ts";
import type { TurnRun } from "../turn-run.ts";

export interface OpenSignIn {
  waitsFor: NonNullable<ChatMessage["asksToSignIn"]>;
  /** The one button of the form with the password; "" where there are several. */
  button: string;
  /** What the page calls the field. */
  field: string;
}

/** What the page in front wants of the owner before it lets anybody in. */
export async function findOpenSignIn(): Promise<OpenSignIn | null> {
  if (!dockedBrowserAgent.getActiveWebview()) return null;
  const page = await dockedBrowserAgent.detectActivePageAuthContext().catch(() => null);
  const waitsFor = page?.hasPasswordInput ? "password" : page?.has2faPrompt ? "code" : null;
  if (!waitsFor) return null;
  const read = await callInPage(dockedBrowserAgent, readSignInForm, []);
  return { waitsFor, ...((read.ok && read.value) || { button: "", field: "" }) };
}

/** Whether the chat has to do with the page in front. Else it was open before, and his next answer is about something else. */
export function mayAskForSignIn({ history, ownersWords, hasBrowsed }: TurnRun, told: string, { waitsFor, button, field }: OpenSignIn): boolean {
  const hasBrowsedBefore = history.some(({ executedActions = [] }) => executedActions.some((label) => (label.split(" ")[0] ?? "") in browserToolFacts));
  const said = [...history.map(({ content }) => content), told].join("\n");
  const words = new Set(wordsIn(`${ownersWords}\n${told}`));
  // "Log me in" has the words of "Log in".
  const namesForm = [waitsFor, button, field].map(wordsIn).some((name) => name.length > 0 && name.every((word) => words.has(word)));
  return hasBrowsed || hasBrowsedBefore || namesSite(said, dockedBrowserAgent.currentUrl) || namesForm;
}

/** Runs in the page. */
function readSignInForm(): Pick<OpenSignIn, "button" | "field"> {
  const password = document.querySelector<HTMLInputElement>("input[type=password]");
  const input = password ?? document.querySelector<HTMLInputElement>("input[autocomplete=one-time-code]");
  const form = password?.form;
  const isOwn = form && new URL(form.action, location.href).origin === location.origin;
  const [button, another] = isOwn ? form.querySelectorAll<HTMLElement>("button:not([type=button]), input[type=submit]") : [];
  return {
    button: button && !another ? (button.innerText || button.getAttribute("value") || "").trim() : "",
    field: (input?.labels?.[0]?.innerText || input?.getAttribute("aria-label") || input?.placeholder || "").trim(),
  };
}
