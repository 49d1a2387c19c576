/*
 * Starts Firefox without a window, connects to the address that it prints, and follows one page
 * over WebDriver BiDi. Listeners come first, then the session, the subscription and the
 * navigation, so that no event of the page is lost. Ending the program also ends the connection,
 * which makes commands that still wait reject.
 */
import { setTimeout as pause } from "node:timers/promises";
import { z } from "zod";
import { reasonOf } from "#common/text/reason-of.ts";
import { findProgram } from "../programs/find-program.ts";
import { BidiSession } from "./bidi-session.ts";
import { Findings, longestLoadMs, settleMs, type Surroundings, type VisitPage } from "./engine-visit.ts";

const usualPaths: Partial<Record<NodeJS.Platform, string[]>> = {
  darwin: ["/Applications/Firefox.app/Contents/MacOS/firefox"],
  win32: [`${process.env["PROGRAMFILES"] ?? "C:\\Program Files"}\\Mozilla Firefox\\firefox.exe`],
};
/**
 * Starting may take 60 seconds, loading 45 and settling 2.5, together 107.5. The limit of 150 for
 * the whole visit therefore leaves a slow but working browser alone.
 */
const longestStartMs = 60_000;
/** One that hangs would never answer. */
const longestVisitMs = 150_000;

const requestSchema = z.object({ url: z.string() });
/**
 * At least one context is required, so a browser without a tab fails here and not later with an
 * undefined one.
 */
const contextsSchema = z.object({ contexts: z.array(z.object({ context: z.string() })).min(1) });
const logSchema = z.object({
  level: z.string(), text: z.string().nullable(),
  stackTrace: z.object({ callFrames: z.array(z.object({ url: z.string(), lineNumber: z.number(), columnNumber: z.number() })) }).optional(),
});

export const findFirefox = (): string | null => findProgram(["firefox-esr", "firefox"], usualPaths[process.platform] ?? []);

export const visitInFirefox: VisitPage = async (url, surroundings) => {
  const { address, end } = await startFirefox(surroundings);
  const [errors, requests] = [new Findings(), new Findings()];
  try {
    const browser = await BidiSession.open(address);
    browser.on("log.entryAdded", logSchema, ({ level, text, stackTrace }) => {
      const place = stackTrace?.callFrames[0];
      // BiDi counts from 0 as well, hence the additions. Without an address, add() drops the
      // second part.
      if (level === "error") errors.add(text ?? "", place?.url && `(${place.url}:${place.lineNumber + 1}:${place.columnNumber + 1})`);
    });
    browser.on("network.responseCompleted", z.object({ request: requestSchema, response: z.object({ status: z.number() }) }), ({ request, response }) => {
      if (response.status >= 400) requests.addRequest(request.url, response.status);
    });
    browser.on("network.fetchError", z.object({ request: requestSchema, errorText: z.string() }), ({ request, errorText }) => {
      // This is how Firefox names a request that was broken off, for instance by the page itself.
      if (errorText !== "NS_BINDING_ABORTED") requests.addRequest(request.url, errorText);
    });
    await browser.send("session.new", { capabilities: {} });
    await browser.send("session.subscribe", { events: ["log.entryAdded", "network.responseCompleted", "network.fetchError"] });
    const { contexts: [page] } = contextsSchema.parse(await browser.send("browsingContext.getTree"));
    const startedAt = performance.now();
    // Both outcomes become a text, empty for success, so the race below compares like with like. A
    // rejection after the time limit is already handled this way and can't surface later.
    const loading = browser.send("browsingContext.navigate", { context: page?.context, url, wait: "complete" }).then(() => "", reasonOf);
    const error = await Promise.race([loading, pause(longestLoadMs, "The page has not loaded in time.", { ref: false })]);
    const loadMs = Math.round(performance.now() - startedAt);
    if (!error) await pause(settleMs);
    const seen = { consoleErrors: errors.all, failedRequests: requests.all };
    return error ? { loaded: false, error, ...seen } : { loaded: true, loadMs, ...seen };
  } finally {
    await end();
  }
};

/** Without a window. It says itself where it can be reached. */
async function startFirefox({ programs, profileFolder }: Surroundings): Promise<{ address: string; end: () => Promise<void> }> {
  let output = "";
  let tellAddress = (_address: string) => {};
  // The resolver is taken out of the promise because onOutput, which needs it, is handed over
  // before anybody waits.
  const told = new Promise<string>((resolve) => (tellAddress = resolve));
  const program = programs.start(findFirefox() ?? "", ["--headless", "--no-remote", "--remote-debugging-port=0", "--profile", profileFolder], {
    cwd: profileFolder,
    env: { MOZ_CRASHREPORTER_DISABLE: "1" },
    onOutput: (_source, text) => {
      output += text;
      const address = /WebDriver BiDi listening on (ws:\/\/\S+)\s/.exec(output)?.[1];
      if (address) tellAddress(address);
    },
  });
  // Runs from the start of the program and not of the page, so it also covers commands without a
  // limit of their own, such as session.new.
  const limit = setTimeout(() => void program.end(), longestVisitMs);
  void program.ended.then(() => clearTimeout(limit));
  const address = await Promise.race([told, program.ended, pause(longestStartMs, null, { ref: false })]);
  // The null of the time limit falls through. The program is then ended here, because the caller
  // gets no end() when this throws.
  if (typeof address === "string") return { address, end: () => program.end() };
  await program.end();
  throw new Error("Firefox doesn't start.");
}
