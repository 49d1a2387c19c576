import type { JSHandle, Page } from "@playwright/test";
import { cpSync, rmSync } from "node:fs";
import { join } from "node:path";
import { build, type Plugin } from "vite";
import type { DockedBrowserAgent } from "../../src/agent/browser/core/contract.ts";
import type { AgentAction } from "../../src/conversation/protocol/agent-action.ts";
import { composer } from "./chat-screen.ts";
import { expect, test as studioTest } from "./studio.ts";

export type Agent = JSHandle<DockedBrowserAgent>;
type PageWithDoor = typeof globalThis & { browserAgent: DockedBrowserAgent };

const openDoor: Plugin = {
  name: "agent-door",
  transform: (code, id) => (id.endsWith("/docked-browser-agent.ts") ? `${code}\nglobalThis.browserAgent = dockedBrowserAgent;` : null),
};

/** None of the real AI chats can be asked here. */
const addAiChat: Plugin = {
  name: "ai-chat",
  transform: (code, id) => {
    const place = 'webAiProviders.chatgpt.hosts.push("ask.test");\nwebAiProviders.chatgpt.home = "http://ask.test/";';
    if (id.endsWith("/web-ai-providers.ts")) return `${code}\n${place}`;
    return id.endsWith("/platform/ports.ts") ? `${code}\nglobalThis.webAiFollowUp = webAiFollowUp;` : null;
  },
};

/** The studio as it is built, but with the browser agent in reach of the test. */
export const test = studioTest.extend<object, { program: string }>({
  program: [
    // oxlint-disable-next-line no-empty-pattern -- Playwright reads from it which fixtures are asked for
    async ({}, provide, { workerIndex }) => {
      const program = join("dist", `with-agent-door-${workerIndex}`);
      cpSync("dist/host", join(program, "host"), { recursive: true });
      await build({ plugins: [openDoor, addAiChat], build: { outDir: join(program, "page") }, logLevel: "warn" });
      await provide(program);
      rmSync(program, { recursive: true });
    },
    { scope: "worker" },
  ],
});

/** The agent itself; `agent.evaluate` calls it in its page. */
export async function findAgent(page: Page): Promise<Agent> {
  // The studio has reached its host by then.
  await composer(page).waitFor({ state: "attached" });
  return page.evaluateHandle(() => (globalThis as PageWithDoor).browserAgent);
}

/** Has the agent run an action, as a model's reply would; gives what the model reads. */
export function act(agent: Agent, action: AgentAction): Promise<string> {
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
