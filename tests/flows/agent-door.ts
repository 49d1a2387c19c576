import type { JSHandle, Page } from "@playwright/test";
import type { WritableAgent } from "../../src/agent/browser/core/contract.ts";
import type { AgentAction } from "../../src/conversation/protocol/agent-action.ts";
import { wholeStudio } from "./chat-screen.ts";
import { expect, test as studioTest } from "./studio-with-model.ts";

export type Agent = JSHandle<WritableAgent>;
type PageWithDoor = typeof globalThis & { browserAgent: WritableAgent };

/** In the page that tests/vite.config.ts builds, the browser agent is in reach. */
export const test = studioTest.extend({ program: "dist/for-tests" });

/** The agent itself; `agent.evaluate` calls it in its page. */
export async function findAgent(page: Page): Promise<Agent> {
  await wholeStudio(page);
  return page.evaluateHandle(() => (globalThis as PageWithDoor).browserAgent);
}

/** Has the agent run an action for the owner, who needn't be asked about it; gives what a model would read. */
export function act(agent: Agent, action: AgentAction): Promise<string> {
  return agent.evaluate((browserAgent, step) => browserAgent.executeAction(step, { isOwners: true }), action);
}

/** The same as if a model's reply had asked for it. */
export function actAsModel(agent: Agent, action: AgentAction): Promise<string> {
  return agent.evaluate((browserAgent, step) => browserAgent.executeAction(step), action);
}

export function runInPage(agent: Agent, script: string): Promise<unknown> {
  return agent.evaluate((browserAgent, code) => browserAgent.execScriptInPage(code), script);
}

export async function expectNoMoreTyping(readField: () => Promise<unknown>): Promise<void> {
  // A key may still be on its way.
  await new Promise((resolve) => setTimeout(resolve, 100));
  const before = await readField();
  await new Promise((resolve) => setTimeout(resolve, 500));
  expect(await readField()).toBe(before);
}
