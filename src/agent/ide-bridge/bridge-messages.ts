/** What outside coding programs and the studio tell each other. */
export interface BridgeMessage {
  id: string;
  timestamp: number;
  /** "daravor": the studio itself; "user": its owner; anything else: a coding program. */
  sender: string;
  /** The sender's name, where it gives one. */
  senderLabel?: string;
  /** "browser_task", "fix_ready", "bug_report" and others. */
  type: string;
  code?: string;
  title: string;
  content: string;
  /** The page that the message is about. */
  url: string;
  consoleErrors: string[];
  /** "open", "fixed_pending_retest" or "verified". */
  status: string;
  targetMilestone?: string;
  milestoneId?: string;
  blueprintReference?: string;
  truthPlanDeviation?: string;
  reproductionSteps?: string[];
  targetRoutes?: string[];
  targetPlatform?: string;
  /** The task that this message goes on with. */
  inReplyToId?: string;
  /** A browser task may change nothing, unless this is false. */
  readOnly?: boolean;
  intentHint?: string;
  /** The sender waits for the outcome, unless this is false. */
  replyToBridge?: boolean;
  accountEmail?: string;
  projectPath?: string;
  companyEntityId?: string;
}

const senderNames: Partial<Record<string, string>> = {
  claude_code: "Claude Code",
  cursor: "Cursor",
  windsurf: "Windsurf",
  codex_cli: "Codex CLI",
  vscode: "VS Code",
  zerudoravoz: "Zerudoravoz",
};

export function bridgeSenderName({ sender, senderLabel }: Pick<BridgeMessage, "sender" | "senderLabel">): string {
  return senderLabel || senderNames[sender] || "MCP Agent";
}
