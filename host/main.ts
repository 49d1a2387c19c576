/*
 * Starts the host from the environment's settings, prints where the studio opens, and closes the
 * host when a signal or the launcher asks. A failed start is explained on the console and ends the
 * process with code 1. The launcher hears that the host is ready only after the ending is wired
 * up, so it can ask for an end from then on.
 */
import { homedir } from "node:os";
import { join, resolve } from "node:path";
import { explainFailedStart } from "./explain-failed-start.ts";
import { openInBrowser } from "./open-in-browser.ts";
import { builtPage } from "./server/built-page.ts";
import { developmentPage } from "./server/development-page.ts";
import { startHost } from "./start-host.ts";
import { findLauncher } from "./updates/launcher.ts";

const longestEndingMs = 8000;

const settings = process.env;
const launcher = findLauncher();
/**
 * An empty setting counts as unset here, which ?? wouldn't do: Number("") would give port 0.
 */
const port = Number(settings["DARAVOR_PORT"] || 47821);

// One step that fails in the background must not end the pages that are open.
process.on("unhandledRejection", (error) => console.error("[DaraVor Host] a background step failed", error));

try {
  const host = await startHost({
    port,
    launcher,
    dataFolder: resolve(settings["DARAVOR_HOME"] || join(homedir(), ".daravor")),
    // One switch a line, since switches may hold blanks.
    chromiumFlags: settings["DARAVOR_CHROMIUM_FLAGS"]?.split("\n").filter(Boolean) ?? [],
    doorAddresses: settings["DARAVOR_DOOR_ADDRESSES"]?.split(","),
    modelRepositories: settings["DARAVOR_MODELS"]?.replace(/\/+$/, "") || undefined,
    onRefused: (address) => console.log(`For the browser that has just asked for the studio:\n${address}`),
    page: settings["DARAVOR_DEV"] ? await developmentPage() : builtPage(resolve(import.meta.dirname, "../page")),
  });
  for (const notice of host.notices) console.warn(notice);
  console.log(`Open the studio at\n${host.openingAddress}`);
  if (!process.argv.includes("--no-open")) openInBrowser(host.openingAddress);
  endWhenAsked(host.close);
  launcher?.tellReady();
} catch (error) {
  console.error(await explainFailedStart(error, port));
  process.exit(1);
}

function endWhenAsked(close: () => Promise<void>): void {
  let ending: Promise<void> | undefined;
  // Closing may hang, so the process ends with code 1 after 8 seconds at the latest. A different
  // signal, or the launcher, may call this again: ??= keeps the first ending, so close runs once.
  const end = () => {
    setTimeout(() => process.exit(1), longestEndingMs);
    ending ??= close().finally(() => process.exit());
  };
  for (const signal of ["SIGINT", "SIGTERM", "SIGHUP"]) process.once(signal, end);
  launcher?.onEnd(end);
}
