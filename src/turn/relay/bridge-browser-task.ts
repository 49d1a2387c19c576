/*
 * Carries one browser request of an outside program through a chat turn and sends the program an
 * answer. The task first waits for the owner to give the browser back, then starts the turn with a
 * prompt made from the message. The turn is handed a callback that switches the workspace, picks
 * docked browser or real Chrome, opens the page and, for a local server, starts a QA run. That
 * callback also leaves its signal and task in `turn`, which the code after the turn reads to
 * decide what may be told. Closing the message comes last, after any answer.
 */
import { tabsOfActiveCompany } from "#agent/browser/accounts/company-tabs.ts";
import { dockedBrowserAgent as agent } from "#agent/browser/core/docked-browser-agent.ts";
import { refreshProjectPlanFromDisk, startDirectorQaRun } from "#agent/director/qa/qa-run.ts";
import { noteTaken } from "#agent/ide-bridge/bridge-intake.ts";
import { bridgeSenderName } from "#agent/ide-bridge/bridge-messages.ts";
import { answerBridgeMessage, closeBridgeMessage } from "#agent/ide-bridge/bridge-methods.ts";
import { wishPattern } from "#common/guards/owner/owners-speech.ts";
import type { BridgeMessage } from "#common/operations/bridge-operations.ts";
import { parseWebAddress } from "#common/net/address.ts";
import { isLocalServerUrl } from "#common/net/local-server.ts";
import { getTaskAtWork, type TaskFacts } from "#conversation/limits/task-facts.ts";
import { setActiveScopeLock } from "#conversation/limits/url-scope-lock.ts";
import { getCurrentChatSessionId } from "#conversation/session/chat-store.ts";
import { getTurnSessionId } from "#conversation/session/session-prompts.ts";
import { sendWindowEvent } from "#platform/windows/window-events.ts";
import { qaSignalOf } from "#projects/director/qa/qa-routes.ts";
import { runChatTurn } from "../run-chat-turn.ts";
import { chatForFolder } from "../sessions/chat-for-folder.ts";
import { usesLiveIdeWorker } from "../sessions/choose-session.ts";
import { switchActiveWorkspace } from "../sessions/switch-active-workspace.ts";
import { openPrompt } from "../turn-slot.ts";
import { buildBridgePrompt } from "./bridge-prompt.ts";
import { noteProgramsWords } from "./programs-words.ts";
import { findBestTabForUrl } from "./tab-match.ts";
import { mayTellOutcome, noteBeginning, noteEnd } from "./tell-outcome.ts";

const realChromeWords = wishPattern(
  "open_real_chrome", "real (?:google )?chrome", "full (?:google )?(?:chrome|browser)",
  "undocked (?:chrome|browser)", "external chrome",
);
const dockedBrowserWords = wishPattern("docked browser", "built-in browser");

const notTold = "The studio's owner doesn't want to tell what was found. He reads it in the studio's chat.";

/** Does what an outside coding program asks of the browser, and tells it what came of that. */
export async function runBridgeBrowserTask(message: BridgeMessage): Promise<void> {
  // Only an explicit false keeps the program from getting an answer; a message that doesn't
  // mention it is answered. It is closed in both cases.
  const { id, type, title, intentHint, readOnly, replyToBridge = true } = message;
  // No program takes the browser out of its owner's hands. Until he gives it back, it waits where it holds up no other turn, and a stop ends it.
  const open = openPrompt({ sessionId: getCurrentChatSessionId(), text: title, attachments: [], options: { bridgeTaskId: id } });
  await agent.waitIfUserInControl(open.signal);
  open.settle();
  const isInWorker = usesLiveIdeWorker(getCurrentChatSessionId(), type === "browser_task");
  // Set inside `preparePage`, so it stays undefined when the turn never gets that far. That is why
  // all that follows reads it with `turn?.`.
  let turn: { signal: AbortSignal; task: TaskFacts | null } | undefined;
  // A stop during the wait makes this false and no turn begins. The code below still runs, so the
  // program hears that the task was taken back instead of waiting for an answer.
  const outcome = !open.signal.aborted && await runChatTurn(buildBridgePrompt(message, agent.bridgeMessages), undefined, {
    ...(!isInWorker && { sessionId: chatForFolder(message.projectPath) }),
    hiddenSystemTrigger: isInWorker,
    silentLiveIdeWorker: isInWorker,
    compactDisplayLabel: `🌐 ${bridgeSenderName(message)} → Browser Agent: ${title || "Browser Request"}`,
    bridgeTaskId: id,
    bridgeTaskTitle: title || "Bridge Request",
    bridgeIntentHint: intentHint,
    bridgeReadOnly: readOnly !== false,
    replyToBridge,
    // The order matters: the workspace is switched before the page is opened, and a stop in
    // between leaves the scope lock as it is. The second wait for the owner is needed because he
    // may have taken the browser again since the first one. Messages of another type than
    // "browser_task" get the workspace but no page.
    async preparePage(signal) {
      turn = { signal, task: getTaskAtWork() };
      if (turn.task) noteBeginning(turn.task);
      noteTaken([message]);
      noteProgramsWords(getTurnSessionId(), message);
      await switchWorkspace(message);
      if (signal.aborted) return;
      setActiveScopeLock(null);
      await agent.waitIfUserInControl(signal);
      if (type === "browser_task") await openPage(message, { isInWorker, signal });
    },
  });
  if (turn?.task) noteEnd(turn.task);
  if (replyToBridge) {
    // What was said until then is no outcome.
    const found = (!turn?.signal.aborted && outcome) || "";
    // Permission is asked only where there is an outcome and a task to ask about. With an aborted
    // turn `found` is "", so `mayTell` is true and the program reads that the owner has taken the
    // task back.
    const mayTell = !found || !turn?.task || (await mayTellOutcome(message, found, turn.task, turn.signal));
    // A refusal also empties `url`, as the address alone would show where the browser has ended
    // up.
    await answerBridgeMessage(agent, message, {
      type: "browser_task_result", title: `Re: ${title || "Browser Request"}`,
      ...(mayTell ? { content: found || "The studio's owner has taken this task back.", url: agent.currentUrl } : { content: notTold, url: "" }),
    });
  }
  await closeBridgeMessage(agent, message);
}

/**
 * A failed switch is swallowed, so the task goes on in the workspace that is active.
 */
async function switchWorkspace({ projectPath, companyEntityId }: BridgeMessage): Promise<void> {
  if (!projectPath && !companyEntityId) return;
  // That shows a tab of the company's own, which the page must come after.
  await switchActiveWorkspace({ projectPath, companyEntityId, silentVoice: true, preserveActiveChatFocus: true }).catch(() => {});
}

async function openPage(message: BridgeMessage, { isInWorker, signal }: { isInWorker: boolean; signal: AbortSignal }): Promise<void> {
  // Whoever sends the task gets to read the page: it must not be a file of the owner's.
  const wanted = parseWebAddress(message.url ?? "")?.href;
  // `url` is what this code opens itself, `wanted` what the program asked for. For an address that
  // may act, `url` is undefined while `wanted` stays set; an address that doesn't parse leaves
  // both undefined.
  const { mayAct } = await import("#agent/browser/actions/guards/free-address.ts");
  // One that may order or delete something the model opens itself, so that somebody looks at it before.
  const url = wanted && mayAct(wanted) ? undefined : wanted;
  const start = { expectedAccount: message.accountEmail, signal };
  await chooseBrowser(message, url);
  // Read after `chooseBrowser`, which can change the view mode.
  const isInChrome = agent.getState().viewMode === "chrome";
  if (signal.aborted) return;

  if (url && isInChrome) await agent.navigateToUrl(url, { ...start, forceCurrentTab: true });
  // In the docked browser a matching tab of the active company is shown as it stands, without
  // loading the address again. Otherwise the page gets a new tab, unless the current one is empty:
  // with `currentUrl` "about:blank", `openInNewTab` is false and that tab is used.
  if (url && !isInChrome) {
    const { currentUrl } = agent.getState();
    const tab = findBestTabForUrl(tabsOfActiveCompany(agent), url, message.accountEmail);
    if (tab) await agent.switchTab(tab.id);
    else await agent.navigateToUrl(url, { ...start, openInNewTab: currentUrl !== "" && currentUrl !== "about:blank" });
  }
  if (!isInWorker && !isInChrome) sendWindowEvent("daravor-open-right-dock", { tab: "screen", preferSplitIfPlatformActive: true });
  // Asks about `wanted`, not `url`: a local address that was left for the model to open gets its
  // QA run as well.
  if (wanted && isLocalServerUrl(wanted) && !signal.aborted) await startQaRun(message, wanted);
}

/** The task may name the browser that it wants. */
async function chooseBrowser({ title, content, accountEmail }: BridgeMessage, url: string | undefined): Promise<void> {
  const words = `${title} ${content}`;
  // Where both patterns match, Chrome wins. Where neither does, null pins no surface and the
  // browser stays as it is.
  const surface = realChromeWords.test(words) ? "chrome" : dockedBrowserWords.test(words) ? "docked" : null;
  agent.setTurnPinnedBrowserSurface(surface);
  if (surface === "docked" && agent.getState().viewMode === "chrome") await agent.detachToDockedKeepingRealChrome();
  // Only a wish for Chrome whose window couldn't be focused goes past this line and opens a tab.
  if (surface !== "chrome" || (await agent.focusRealChromeTarget())) return;
  const isOpened = await agent.openRealChromeTab(url ?? agent.getState().currentUrl, accountEmail);
  // Without this the turn would stay pinned to a Chrome that didn't open.
  if (!isOpened) agent.setTurnPinnedBrowserSurface(null);
}

/** What is being developed on this machine is checked, not only looked at. */
async function startQaRun(message: BridgeMessage, targetUrl: string): Promise<void> {
  // The plan is read again and old console errors are cleared before the run starts, so that it
  // doesn't count errors from earlier pages as its own.
  await refreshProjectPlanFromDisk(agent);
  agent.clearConsoleErrors();
  startDirectorQaRun(agent, { ...qaSignalOf(message, { untitled: "Browser QA Task", targetUrl }), isFixReadyQaSession: false });
}
