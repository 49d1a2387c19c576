/*
 * Presses a single named key where the focus is, or answers an open dialog with it. The name is
 * first brought to one of a fixed set; then the state before the press is kept, the key is sent,
 * and the page is given time to settle. A form that the page held back turns the result into a
 * warning, and a success carries a lesson with the key and the addresses before and after.
 */
import { actionText } from "#conversation/protocol/agent-action.ts";
import type { DockedBrowserAgent } from "../../core/contract.ts";
import { answerDialog } from "../../page/answer-dialog.ts";
import { explainHeldBackForm } from "../../page/held-back-form.ts";
import { rememberPage } from "../../session-memory/learning/learned-way.ts";
import { withPage, type ToolHandler } from "../tool-step.ts";

/**
 * Looked up by the lower-case name, giving the spelling that is sent: "pagedown" gives "PageDown".
 */
const keys = new Map(
  [
    "Enter", "Escape", "Tab", "Space", "Backspace", "Delete", "Home", "End", "PageUp", "PageDown", "ArrowUp", "ArrowDown", "ArrowLeft", "ArrowRight",
  ].map((key) => [key.toLowerCase(), key]),
);
// The six aliases lead to names that are in the map already, so the warning in pressKey, which
// goes through a Set, lists 14 keys and not 20.
for (const [alias, key] of Object.entries({ return: "Enter", esc: "Escape", up: "ArrowUp", down: "ArrowDown", left: "ArrowLeft", right: "ArrowRight" })) {
  keys.set(alias, key);
}

export const pressKey: ToolHandler = async (step) => {
  const { agent, action, signal } = step;
  // "Page Down" becomes "pagedown" and is found. "Ctrl+A" matches nothing and gets the list of
  // keys.
  const wanted = actionText(action, "key", "text", "target").trim();
  // "Page Down", "arrow_up"
  const key = keys.get(wanted.toLowerCase().replace(/^(page|arrow)[\s_-]+/, "$1"));
  const page = agent.getActiveWebview();
  if (!key) return `⚠️ press_key knows no "${wanted}". It presses one of ${[...new Set(keys.values())].join(", ")}.`;
  if (!page && agent.viewMode !== "chrome") return "⚠️ No page is open. Navigate to an address first.";
  // Taken before the press, since the key may lead to another page and the lesson needs both
  // sides.
  const before = { urlBefore: agent.currentUrl, wasShown: rememberPage(agent) };
  const dialog = await agent.findOpenDialog();
  // With a dialog open the key goes to the dialog and not to the page, so the page's check before
  // a press is left out.
  if (!dialog) await step.beforePress?.(null);
  signal.throwIfAborted();
  if (dialog) {
    // A dialog knows two answers: Enter accepts it and Escape dismisses it.
    if (key !== "Enter" && key !== "Escape") return withPage(step, `⚠️ ${wanted} does nothing now.`);
    await answerDialog(agent, key === "Enter");
  } else if (!(await sendKey(agent, key))) return withPage(step, `⚠️ ${wanted} was not pressed.`);
  await agent.waitForNetworkAndDomIdle();
  const heldBack = await explainHeldBackForm(agent, agent.lastReadFrames, `Pressed ${wanted}`);
  if (heldBack) {
    agent.logActivity(action.tool, heldBack, { status: "failed" });
    return withPage(step, `⚠️ ${heldBack}`);
  }
  agent.logActivity(action.tool, `Pressed ${wanted}`);
  const text = await withPage(step, `✅ Pressed ${wanted}.`);
  return { outcome: "done", text, lesson: { tool: action.tool, label: "", key: wanted, ...before, urlAfter: agent.currentUrl } };
};

/** Presses a key where the focus is. */
export async function sendKey(agent: DockedBrowserAgent, key: string): Promise<boolean> {
  const page = agent.getActiveWebview();
  // Without a docked page the key goes to real Chrome, whose answer tells whether it was pressed.
  // The docked page gives no such answer, so there the result is true once both events are sent.
  if (!page || agent.viewMode === "chrome") return agent.pressKeyInRealChrome(key);
  for (const type of ["keyDown", "keyUp"] as const) page.sendInputEvent({ type, keyCode: key });
  return true;
}
