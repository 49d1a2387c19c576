import type { TaskFacts } from "#conversation/limits/task-facts.ts";
import type { AgentAction } from "#conversation/protocol/agent-action.ts";
import type { DockedBrowserAgent } from "../core/contract.ts";
import type { MayFillIn } from "../sign-in/sign-in-contract.ts";
import type { Place } from "../vision/place-picture.ts";
import type { CommandReading } from "./commands/read-command.ts";
import type { ToolAnswer } from "./step-result.ts";

export interface ToolStep {
  agent: DockedBrowserAgent;
  action: AgentAction;
  task: TaskFacts;
  /** Ends with the step: a tool tests it before everything it does to a page. */
  signal: AbortSignal;
  /** What the same reply does after it. */
  nextActions?: readonly AgentAction[];
  /** The owner has begun it himself, as with a button of the studio. */
  isOwners?: boolean;
  /** The owner has just been asked about it, and has said yes. */
  isApproved?: boolean;
  /** The page that was in front when it was judged. */
  judgedUrl?: string;
  /** What its command does: read once for all who judge it. */
  readCommand?: () => Promise<CommandReading | null>;
  /** To be called right before it presses something, with where that is, if anybody knows. Missing where nobody judges what comes of it. */
  beforePress?: (place: Place | null) => Promise<void>;
  /** To be called before a saved sign-in goes into a form. Missing as well where nobody judges that. */
  mayFillIn?: MayFillIn;
}

export type ToolHandler = (step: ToolStep) => Promise<ToolAnswer>;

/** What was done, and the page as it is now. */
export async function withPage({ agent, signal }: Pick<ToolStep, "agent" | "signal">, said: string): Promise<string> {
  signal.throwIfAborted();
  return `${said}\n\n${await agent.readPageSnapshot()}`;
}
