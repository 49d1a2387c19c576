import { dockedBrowserAgent } from "#agent/browser/core/docked-browser-agent.ts";
import { callInPage } from "#agent/browser/page/script-methods.ts";
import type { ChatMessage } from "#conversation/session/chat-types.ts";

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

/** Runs in the page. */
function readSignInButton(): string {
  const form = document.querySelector<HTMLInputElement>("input[type=password]")?.form;
  const isOwn = form && new URL(form.action, location.href).origin === location.origin;
  const [button, another] = isOwn ? form.querySelectorAll<HTMLElement>("button:not([type=button]), input[type=submit]") : [];
  return button && !another ? (button.innerText || button.getAttribute("value") || "").trim() : "";
}
