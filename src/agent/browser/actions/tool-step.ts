import type { AgentAction } from "#conversation/protocol/agent-action.ts";
import type { DockedBrowserAgent } from "../core/contract.ts";

export interface ToolStep {
  agent: DockedBrowserAgent;
  action: AgentAction;
  /** Ends with the step: a tool tests it before everything it does to a page. */
  signal: AbortSignal;
}

/** Gives what the model reads. */
export type ToolHandler = (step: ToolStep) => Promise<string>;

/** What was done, and the page as it is now. */
export async function withPage({ agent, signal }: ToolStep, said: string): Promise<string> {
  signal.throwIfAborted();
  return `${said}\n\n${await agent.readPageSnapshot()}`;
}
