import { test as base, expect, type Page } from "@playwright/test";
import { randomInt } from "node:crypto";
import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { startModelServers, type ModelServers } from "../world/models/model-servers.ts";
import type { Handler } from "../world/serve.ts";
import { startSites } from "../world/sites/site-server.ts";
import { startModelRepository, type ModelRepository } from "../world/speech/model-repository.ts";
import { startHostProcess, type HostProcess } from "./host-process.ts";

export interface Studio {
  /** Where its projects lie. */
  projectsFolder: string;
  /** The machine's address in the local network, as this studio sees it. */
  doorAddress: string;
  /** Opens the studio as its owner would, by the printed address: at the chat, or where somebody new begins. */
  open(page: Page, options?: { isFirstStart?: boolean }): Promise<void>;
  /** Ends the host (as the owner does, or as a crash) and starts it again with the same data. */
  restart(signal?: "SIGTERM" | "SIGKILL", whileGone?: () => Promise<void>): Promise<void>;
}

/** One of the owner's computers, with an empty data folder and the sites of the test world. */
export async function startStudio(program: string, speechModels: ModelRepository, variables: Record<string, string> = {}, ownSites: Record<string, Handler> = {}): Promise<Studio & { end(): Promise<void> }> {
  const home = mkdtempSync(join(tmpdir(), "studio-flow-"));
  const sites = await startSites(ownSites);
  const doorAddress = `127.${randomInt(1, 255)}.${randomInt(255)}.${randomInt(1, 255)}`;
  const start = (port?: number) => startHostProcess({
    program, home, port, doorAddress, chromiumFlags: [sites.chromiumFlag], modelRepository: speechModels.address, variables,
  });
  let host: HostProcess = await start();
  return {
    projectsFolder: join(home, "projects"),
    doorAddress,
    open: async (page, { isFirstStart = false } = {}) => {
      if (!isFirstStart) await page.addInitScript(skipOnboarding);
      await page.goto(host.openingAddress);
    },
    restart: async (signal = "SIGTERM", whileGone) => {
      await host.end(signal);
      await whileGone?.();
      host = await start(host.port);
    },
    end: async () => {
      await host.end("SIGTERM");
      await sites.close();
      rmSync(home, { recursive: true, force: true });
    },
  };
}

/** A flow gets a host of its own with an empty data folder, and the sites of the test world; its model servers when it asks. What it puts into `ownSites` stands beside those. */
export const test = base.extend<{ studio: Studio; models: ModelServers; speechModels: ModelRepository; program: string; hostVariables: Record<string, string>; ownSites: Record<string, Handler> }>({
  program: ["dist", { option: true }],
  hostVariables: [{}, { option: true }],
  // oxlint-disable-next-line no-empty-pattern -- Playwright reads from it which fixtures are asked for
  ownSites: async ({}, provide) => provide({}),
  studio: async ({ program, speechModels, hostVariables, ownSites }, provide) => {
    const { end, ...studio } = await startStudio(program, speechModels, hostVariables, ownSites);
    await provide(studio);
    await end();
  },
  // oxlint-disable-next-line no-empty-pattern -- Playwright reads from it which fixtures are asked for
  models: async ({}, provide) => {
    const models = await startModelServers();
    await provide(models);
    await models.close();
  },
  // oxlint-disable-next-line no-empty-pattern -- as above
  speechModels: async ({}, provide) => {
    const repository = await startModelRepository();
    await provide(repository);
    await repository.close();
  },
});

function skipOnboarding(): void {
  localStorage["vyra_bot_settings_v1"] ??= JSON.stringify({ hasCompletedOnboarding: true });
}

export { expect };
