import type { BridgeMessage } from "#common/operations/bridge-operations.ts";
import { isSameFolder } from "#projects/hub/project-names.ts";

const senderNames: Partial<Record<string, string>> = {
  claude_code: "Claude Code",
  cursor: "Cursor",
  windsurf: "Windsurf",
  codex_cli: "Codex CLI",
  vscode: "VS Code",
  zerudoravoz: "Zerudoravoz",
};

/** What the studio takes up when a coding program sends it. */
const requests = new Set(["fix_ready", "live_deploy_ready", "project_brief", "zerudoravoz_reply", "gear1_browser_op", "browser_task", "chat"]);

export function bridgeSenderName({ sender, senderLabel }: Pick<BridgeMessage, "sender" | "senderLabel">): string {
  return senderLabel || senderNames[sender] || "MCP Agent";
}

/** The whole text. Often it begins with its title. */
export function wordsOf({ title, content }: Pick<BridgeMessage, "title" | "content">): string {
  return content.includes(title) ? content : [title, content].filter(Boolean).join("\n\n");
}

export function isFromProgram({ sender }: Pick<BridgeMessage, "sender">): boolean {
  return sender !== "" && sender !== "daravor" && sender !== "user";
}

export function asksStudio(message: BridgeMessage): boolean {
  return isFromProgram(message) && requests.has(message.type) && message.status === "open";
}

/** The program has done its turn, and the studio may work on the project again. */
export function givesTurnBack({ type }: Pick<BridgeMessage, "type">): boolean {
  return type === "fix_ready" || type === "live_deploy_ready";
}

/** What one program and the studio, or its owner, have told each other. */
export function isBetween(platformId: string): (message: BridgeMessage) => boolean {
  return ({ sender, targetPlatform }) => sender === platformId || targetPlatform === platformId;
}

/** The program that has last done or answered something for a project: it takes tasks. "" for none. */
export function lastToAnswer(messages: readonly BridgeMessage[], folder: string): string {
  const isAnswer = (message: BridgeMessage) => isFromProgram(message) && (givesTurnBack(message) || message.type === "zerudoravoz_reply");
  return messages.find((message) => isAnswer(message) && isSameFolder(message.projectPath ?? "", folder))?.sender ?? "";
}

const orders = new Set(["task_directive", "bug_report", "deploy_to_live"]);

/** The studio's orders to change something in a project, newest first. */
function ordersFor(messages: readonly BridgeMessage[], folder: string): BridgeMessage[] {
  return messages.filter(({ sender, type, projectPath = "" }) => sender === "daravor" && orders.has(type) && isSameFolder(projectPath, folder));
}

export function lastOrder(messages: readonly BridgeMessage[], folder: string): BridgeMessage | undefined {
  return ordersFor(messages, folder)[0];
}

/** Whether there are orders for a project, and nobody has begun with any. */
export function waitsForProgram(messages: readonly BridgeMessage[], folder: string): boolean {
  const states = ordersFor(messages, folder).map(({ taskState }) => taskState);
  return states.includes("waiting") && !states.includes("taken");
}

/** What programs ask the owner, with answers to choose from, as long as nothing more was said between the two about that project. */
export function openQuestions(messages: readonly BridgeMessage[]): BridgeMessage[] {
  return messages.filter((message) => message.choices?.length && isFromProgram(message) && messages.find(isInTalkOf(message)) === message);
}

/** Another copy of the same program may be at work on another project. */
function isInTalkOf({ sender, projectPath = "" }: BridgeMessage): (message: BridgeMessage) => boolean {
  const isBetweenThem = isBetween(sender);
  return (message) => isBetweenThem(message) && (!projectPath || !message.projectPath || isSameFolder(message.projectPath, projectPath));
}
