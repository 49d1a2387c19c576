/*
 * Puts the bridge's records into short words and tones for the screen. The functions work only
 * from what they are passed and from constants, and keep nothing between calls. Where several
 * states hold at once, the order of the early returns decides which one is named, so moving a line
 * changes what the owner reads.
 */
import { bridgeSenderName, givesTurnBack, isFromProgram } from "#agent/ide-bridge/bridge-messages.ts";
import { ownersWords, stoppedTaskCode, untestedCode, type BridgeMessage } from "#common/operations/bridge-operations.ts";
import { describeHalt, haltsAfterSeconds } from "#projects/hub/autopilot/milestone-clock.ts";
import type { ProjectRecord } from "#projects/hub/project-records.ts";
import { BrandConfig } from "#settings/brand-config.ts";
import type { Tone } from "../../kit/tone.ts";

/** Who works on the project at the moment, in the owner's words. */
export interface TurnInWords {
  tone: Tone;
  title: string;
  text: string;
  /** A program has a task, and a clock runs. */
  isTimed: boolean;
}

/**
 * For the warning below, from the limit that the clock module exports, so that the two agree. A
 * limit of 1800 seconds would read as 30 minutes.
 */
const longestMinutes = haltsAfterSeconds / 60;

/**
 * The first state that fits wins: at work on the owner's words, stopped, a task that waits, at
 * work on a task, testing, a question to the owner, a program that isn't running, and at last
 * nobody. Only work on a task sets isTimed, and with it the clock and its pause button.
 */
export function describeTurn(project: ProjectRecord, { name: program, isThere }: { name: string; isThere: boolean }, isTested: boolean): TurnInWords {
  const { status, blockerNote = "", workspaceState: { turnBaton, telemetry } } = project;
  const task = telemetry.activeMilestoneTitle ?? "";
  const isAtWork = turnBaton.activeTurnOwner === "CODING_AGENT";
  // Asked before the halt, so that a phase still at halted_stuck doesn't hide work on the owner's
  // own message.
  if (isAtWork && turnBaton.ownersWords !== undefined) {
    return { tone: "running", title: `${program} is at work`, text: `On what you wrote: “${turnBaton.ownersWords}”`, isTimed: false };
  }
  if (telemetry.currentPhase === "halted_stuck") {
    return { tone: "failed", title: `${program} was stopped`, text: `${task}. ${describeHalt(project.workspaceState)} Say in the chat how to go on.`, isTimed: false };
  }
  // With || an empty path, too, gives way to the general words.
  const howToStart = `${isThere ? "Tell it" : `Start it in ${project.path || "the project's folder"} and tell it`}: “Take tasks from the studio.”`;
  if (isAtWork && turnBaton.isWaiting) return { tone: "waiting", title: `A task waits for ${program}`, text: `${task}. ${howToStart}`, isTimed: false };
  if (isAtWork) {
    // The slow tier changes only the tone and the text; the clock runs on in both cases.
    const isSlow = telemetry.watchdogTier === "SLOW_WARNING";
    return {
      tone: isSlow ? "waiting" : "running",
      title: `${program} is at work`,
      text: isSlow ? `${task}. This takes long: after ${longestMinutes} minutes it is stopped, and its changes are taken back.` : task,
      isTimed: true,
    };
  }
  // From here on, the turn isn't the program's.
  if (isTested) return { tone: "running", title: `${BrandConfig.assistantName} tests what is new`, text: task, isTimed: false };
  // The note is the whole text of this card, so the status without a note falls through to the
  // next states.
  if (status === "needs_input" && blockerNote) return { tone: "waiting", title: "This needs your word", text: blockerNote, isTimed: false };
  if (!isThere) return { tone: "neutral", title: `${program} isn't running`, text: howToStart, isTimed: false };
  return {
    tone: "neutral", title: "Nobody is at work", isTimed: false,
    text: `Say in the chat what should change, such as “Let ${program} raise the discount to 20 %”.`,
  };
}

/** How it stands with what the owner has written to a program. Of the messages between the two, the newest comes first. */
export function describeTalk(messages: readonly BridgeMessage[], isThere: boolean): { tone: Tone; text: string } {
  // As the newest comes first, this finds the owner's latest message. If he wrote none, the index
  // is -1, the status is undefined, and the answer is “Not there” or “Connected”.
  const written = messages.findIndex(({ type }) => type === ownersWords);
  const status = messages[written]?.status;
  if (status === "taken") {
    // What stands before the owner's message is newer than it. With his at index 2, the slice
    // holds 0 and 1, and the first of them from the program is its latest word.
    const progress = messages.slice(0, written).find(isFromProgram);
    return { tone: "running", text: progress ? `At work: ${progress.title}` : "At work on your message" };
  }
  if (!isThere) return { tone: "neutral", text: "Not there" };
  return status === "open" ? { tone: "waiting", text: "Hasn't taken your message yet" } : { tone: "done", text: "Connected" };
}

/** "4:05" */
export function clockTime(seconds: number): string {
  // 245 seconds give 4 whole minutes and a rest of 5, padded to “05”. Minutes aren't turned into
  // hours: 3725 gives “62:05”. It expects whole seconds, as a fraction would be printed.
  return `${Math.floor(seconds / 60)}:${String(seconds % 60).padStart(2, "0")}`;
}

/**
 * Partial, so that a type without an entry counts as possibly undefined, and kindOfMessage has to
 * have a word for it.
 */
const kinds: Partial<Record<string, string>> = {
  task_directive: "Task", ask_zerudoravoz: "Question", bug_report: "Bug", deploy_to_live: "Order to go live", browser_task_result: "Outcome",
  stop_work: "Work taken back",
  fix_ready: "Work done", live_deploy_ready: "New version is live", project_brief: "About the project", zerudoravoz_reply: "Answer",
  browser_task: "Task for the browser", gear1_browser_op: "Task for the browser", chat: "Note",
};

/**
 * A stopped task is named as such only without content. With content, it is named by its type like
 * the others.
 */
export function kindOfMessage({ type, code, content }: BridgeMessage): string {
  return code === stoppedTaskCode && !content ? "Has stopped" : kinds[type] ?? "Message";
}

export function senderOfMessage(message: BridgeMessage): string {
  if (message.sender === "user") return "You";
  return isFromProgram(message) ? bridgeSenderName(message) : BrandConfig.assistantName;
}

/**
 * How it stands with work, bugs and what the owner wrote; null for messages that are only said. `later` are the messages that came after it, and
 * `isGivenUp` says that the last work has failed as well.
 */
export function stateOfMessage(message: BridgeMessage, later: readonly BridgeMessage[], isGivenUp = false): { tone: Tone; label: string } | null {
  if (message.type === ownersWords && message.status === "taken") return { tone: "running", label: "At work" };
  if (message.type === ownersWords && message.status === "open") return { tone: "neutral", label: "Not taken yet" };
  const isBug = isBugReport(message);
  // Bug reports and messages that give the turn back have a state; others end here with null.
  if (!isBug && !givesTurnBack(message)) return null;
  // Has to come before the next line, which would call it “Mended” or “Tested” by its status
  // alone.
  if (message.status === "verified" && message.code === untestedCode) return { tone: "neutral", label: "Not tested" };
  if (message.status === "verified") return { tone: "done", label: isBug ? "Mended" : "Tested" };
  if (isBug && message.status === "open") return { tone: "failed", label: "Open" };
  // A bug report that came later means that this work went back. Asked before isGivenUp, so that
  // only work without a later report is called “Failed”.
  if (later.some(isBugReport)) return { tone: "neutral", label: "Sent back" };
  return isGivenUp ? { tone: "failed", label: "Failed" } : { tone: "waiting", label: "To be tested" };
}

function isBugReport({ type }: BridgeMessage): boolean {
  return type === "bug_report";
}

/** The text without its Markdown, for a line or two of it. */
export function previewOf({ content }: BridgeMessage): string {
  // Cut first, so that a long message costs no more than 600 characters of matching. With the m
  // flag, the marks at the start of each line go: “## Done” and “- **Cart**” become “Done” and
  // “Cart”.
  return content.slice(0, 600).replace(/^\s*(?:#{1,6}|[-*])\s+|\*\*|`/gm, "");
}
