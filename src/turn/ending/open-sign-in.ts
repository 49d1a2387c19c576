import { dockedBrowserAgent } from "#agent/browser/core/docked-browser-agent.ts";
import { callInPage } from "#agent/browser/page/script-methods.ts";
import { signInWords } from "#common/text/sign-in-words.ts";
import { browserToolFacts } from "#common/tools/browser-tools.ts";
import { namesSite } from "#conversation/limits/lease-origins.ts";
import type { ChatMessage } from "#conversation/session/chat-types.ts";
import type { TurnRun } from "../turn-run.ts";

interface OpenSignIn {
  waitsFor: NonNullable<ChatMessage["asksToSignIn"]>;
  /** The one button of the form with the password; "" where there are several. */
  button: string;
}

/** What the page in front wants of the owner before it lets anybody in. */
export async function findOpenSignIn(): Promise<OpenSignIn | null> {
  if (!dockedBrowserAgent.getActiveWebview()) return null;
  const page = await dockedBrowserAgent.detectActivePageAuthContext().catch(() => null);
  if (!page?.hasPasswordInput) return page?.has2faPrompt ? { waitsFor: "code", button: "" } : null;
  const read = await callInPage(dockedBrowserAgent, readSignInButton, []);
  return { waitsFor: "password", button: read.ok ? (read.value ?? "") : "" };
}

const asksForSignIn = new RegExp(`${signInWords.signIn}|${signInWords.password}|\\bc[oó]d(?:e|igo|ice)\\b|\\bpin\\b`, "i");

/** Whether the chat has to do with the page in front. Else it was open before, and his next answer is about something else. */
export function mayAskForSignIn({ history, ownersWords, hasBrowsed }: TurnRun, told: string): boolean {
  const hasBrowsedBefore = history.some(({ executedActions = [] }) => executedActions.some((label) => (label.split(" ")[0] ?? "") in browserToolFacts));
  const said = [...history.map(({ content }) => content), told].join("\n");
  return hasBrowsed || hasBrowsedBefore || namesSite(said, dockedBrowserAgent.currentUrl) || asksForSignIn.test(`${ownersWords}\n${told}`);
}

/** Runs in the page. */
function readSignInButton(): string {
  const form = document.querySelector<HTMLInputElement>("input[type=password]")?.form;
  const isOwn = form && new URL(form.action, location.href).origin === location.origin;
  const [button, another] = isOwn ? form.querySelectorAll<HTMLElement>("button:not([type=button]), input[type=submit]") : [];
  return button && !another ? (button.innerText || button.getAttribute("value") || "").trim() : "";
}
