/*
 * Carries out what the owner tells the studio in words. Each text goes to routeInterfaceCommand
 * with the present state of the interface and the functions that can change it; what comes back is
 * either parked for confirmation or shown as a toast with its undo. Names of bots and projects are
 * looked up here with findNamed, and a switch that changed something returns a function that leads
 * back to the chat shown before. A name that fits nothing makes no change, which leaves the text
 * to the model.
 */
import { dockedBrowserAgent } from "#agent/browser/core/docked-browser-agent.ts";
import { hasCodingProgram } from "#agent/ide-bridge/bridge-programs.ts";
import { botManager } from "#bots/manager/bot-manager.ts";
import { chatStore, getCurrentChatSessionId } from "#conversation/session/chat-store.ts";
import { reviewsState } from "#plans/reviews/records/review-state.ts";
import { botOfWindow } from "#platform/windows/main-window.ts";
import { sendWindowEvent } from "#platform/windows/window-events.ts";
import { projectOnScreen, worksForProjectOnScreen } from "#projects/chats/project-on-screen.ts";
import { projectHub } from "#projects/hub/project-hub.ts";
import { isSameName } from "#projects/hub/project-names.ts";
import { companyNameOf } from "#projects/hub/project-records.ts";
import { botOnScreen } from "#turn/sessions/bot-on-screen.ts";
import { chooseProject } from "../../frame/choose-project.ts";
import { frameLayout } from "../../frame/frame-layout.ts";
import { showToast } from "../../kit/overlays/show-toast.ts";
import { composerHeight, emptyHeight, resetComposerHeight, setComposerHeight } from "../composer/composer-height.ts";
import { openBotWorkspacePopout } from "../../bots/popout/bot-workspace-popout.ts";
import { chooseBot } from "../sidebar/choose-bot.ts";
import { findNamed } from "./find-named.ts";
import { routeInterfaceCommand, type InterfaceContext, type SwitchResult } from "./interface-router.ts";
import { pendingSensitiveAction } from "./sensitive-actions.ts";

/** True when the text was a command to the studio itself, which is not for the model. */
export function handleInterfaceCommand(text: string): boolean {
  const { pendingConfirmation, receipt } = routeInterfaceCommand(text, currentContext());
  // A sensitive action is only parked here; nothing of it runs until the owner confirms.
  if (pendingConfirmation) pendingSensitiveAction.update(pendingConfirmation);
  else if (receipt) showToast(receipt.label, { undo: receipt.undo });
  return Boolean(pendingConfirmation ?? receipt);
}

function currentContext(): InterfaceContext {
  return {
    isPaneSwapped: frameLayout.getState().isPaneSwapped,
    composerHeight: composerHeight.getState() ?? emptyHeight,
    workspace: dockedBrowserAgent.viewMode === "closed" ? "chat" : "browser",
    hasLiveButton: hasCodingProgram(dockedBrowserAgent) && projectOnScreen() !== null && worksForProjectOnScreen(),
    hasReview: reviewsState.getState().reviews.length > 0,
    setPaneSwapped: (isSwapped) => sendWindowEvent("daravor-set-pane-swapped", isSwapped),
    // Heights at or below the empty one are reset instead of stored. "Smaller" on an empty
    // composer therefore can't shrink it further, and undoing a first "bigger", which passes
    // emptyHeight itself, ends in the reset too.
    setComposerHeight: (height) => (height <= emptyHeight ? resetComposerHeight() : setComposerHeight(height)),
    switchWorkspace: (workspace) => sendWindowEvent("daravor-switch-workspace", { workspace }),
    openSettings: () => sendWindowEvent("daravor-open-right-dock", "settings"),
    openProjects: () => frameLayout.showProjects(true),
    switchBot,
    switchProject,
    popOutBot,
  };
}

function switchBot(name: string, isSaid = true): SwitchResult {
  const { bots, activeBotId } = botManager.getState();
  const found = findNamed(bots, name, namesOfBot, isSaid);
  // Who talks to one Max already means the other.
  const shownId = botOnScreen()?.id;
  // With two bots called Max and the first on screen, this takes the second; the one on screen is
  // taken only if nothing else matches.
  const bot = found.find(({ id }) => id !== shownId) ?? found[0];
  if (!bot) return { switched: false };
  const windowBot = botOfWindow();
  // The window of one bot doesn't turn to another: that one gets its own window, and since the
  // chat here stays as it was, there is nothing to undo.
  if (windowBot && windowBot !== bot.id) {
    openBotWorkspacePopout(bot.id);
    return { switched: true, name: bot.name, undo: undefined, isInOwnWindow: true };
  }
  // Has to be read before chooseBot, which can change the active chat; undo and the comparison
  // below both need the old value.
  const chatBefore = getCurrentChatSessionId();
  chooseBot(bot.id);
  // activeBotId was also taken before the switch. If neither bot nor chat differs, no undo is
  // offered.
  const hasChanged = activeBotId !== bot.id || chatBefore !== getCurrentChatSessionId();
  const undo = () => {
    if (activeBotId) void botManager.selectBot(activeBotId, undefined, true);
    chatStore.setActiveSession(chatBefore);
  };
  return { switched: true, name: bot.name, undo: hasChanged ? undo : undefined };
}

/** Owners call it by what it does. */
const codingBotId = "official-autonomous-playwright-qa-tester";
/**
 * Matches the whole name only: "coder", "QA" and "qa tester" do, "my tester" doesn't.
 */
const codingRole = /^(?:coder|qa|(?:qa )?tester)$/i;

function popOutBot(name: string): string | null {
  const { bots } = botManager.getState();
  // A bot that matches by name goes first; the role words count only when there is none.
  const bot = findNamed(bots, name, namesOfBot)[0] ?? bots.find(({ id }) => id === codingBotId && codingRole.test(name.trim()));
  if (bot) openBotWorkspacePopout(bot.id);
  return bot?.name ?? null;
}

function switchProject(name: string, isSaid = true): SwitchResult {
  const { projects } = projectHub.getState();
  // The company's name counts as well, so naming a company finds all its projects.
  const found = findNamed(projects, name, (candidate) => [candidate.name, candidate.companyName ?? ""], isSaid);
  // One of a company's projects may be called like the company.
  const called = findNamed(found, name, (candidate) => [candidate.name], isSaid);
  const meant = called.length > 0 ? called : found;
  const shownId = projectOnScreen()?.id;
  // Unlike switchBot, this prefers what is on screen: naming the company keeps the owner in the
  // project of it that is already open.
  const project = meant.find(({ id }) => id === shownId) ?? meant[0];
  // Matches from two companies are ambiguous, so none is chosen, even if one of them is on screen.
  if (!project || meant.some((other) => companyNameOf(other) !== companyNameOf(project))) return { switched: false };
  const isThere = project.id === shownId;
  const chatBefore = getCurrentChatSessionId();
  // Who is there already, or sees the agent at work, may want another account in the page.
  if (!isSaid && (isThere || chatBefore === chatStore.getState().busySessionId)) return { switched: false };
  if (!isThere) chooseProject(project);
  // The label says what was matched: the project if its own name fitted, otherwise the company.
  // Without a move there is no undo.
  return { switched: true, name: called.length > 0 ? project.name : companyNameOf(project), undo: isThere ? undefined : () => chatStore.setActiveSession(chatBefore) };
}

/** "Vyra Bot (Orsela)" is called "Vyra" and "Orsela" as well, but "Max (Oak)" only works for the company. */
function namesOfBot({ name }: { name: string }): string[] {
  const isCompany = (part: string) => projectHub.getState().projects.some((project) => isSameName(companyNameOf(project), part));
  // "Vyra Bot (Orsela)" splits into "Vyra Bot ", "Orsela" and an empty rest; trimming and dropping
  // " bot" leaves "Vyra" and "Orsela".
  const parts = name.split(/[()]/).map((part) => part.trim().replace(/ bot$/i, ""));
  // The full name stays in the list even if a part is a company, so "Max (Oak)" is found by "Max"
  // or in full, but not by "Oak".
  return [name, ...parts.filter((part) => !isCompany(part))];
}
