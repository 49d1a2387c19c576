/** Names a company workspace by whatever the sender knows of it. */
export interface WorkspaceSignal {
  projectId?: string;
  projectPath?: string;
  companyEntityId?: string;
  companyName?: string;
  projectName?: string;
  primaryAccountEmail?: string;
  expectedAccountNames?: string[];
  targetUrl?: string;
  /** The switch follows a window of an IDE, and was not the owner's own. */
  fromIdeWindowAutoTrack?: boolean;
  /** The owner stays in the chat he is in. */
  preserveActiveChatFocus?: boolean;
  runPrompt?: string;
  /** What of that prompt the owner has said. */
  ownersWords?: string;
  sessionId?: string;
  silentVoice?: boolean;
}
