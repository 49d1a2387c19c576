/*
 * Visits a page in WebKit with two browsers on one invisible screen: one is driven and tells
 * whether and how fast the page loads, the other writes its console to its output. The screen must
 * come first, as both need its number. Every program started is kept in one list, which is ended
 * whatever happens. The page is thus requested twice, and failed requests are not reported.
 */
import { randomInt } from "node:crypto";
import { readdirSync } from "node:fs";
import { mkdir } from "node:fs/promises";
import { join } from "node:path";
import { setTimeout as pause } from "node:timers/promises";
import { z } from "zod";
import { findProgram } from "../programs/find-program.ts";
import type { ProcessGroup } from "../programs/process-group.ts";
import { Findings, longestLoadMs, settleMs, type VisitPage } from "./engine-visit.ts";

const longestStartMs = 30_000;
const consoleSwitch = "--enable-write-console-messages-to-stdout=true";

interface WebKit {
  browser: string;
  driver: string;
  /** Gives it a screen that nobody sees. */
  screen: string;
}

/** Null where a part of it is missing. */
export function findWebKit(): WebKit | null {
  if (process.platform !== "linux") return null;
  const [driver, screen] = [findProgram(["WebKitWebDriver"], []), findProgram(["Xvfb"], [])];
  // MiniBrowser usually isn't among the commands but in a library folder, so those are handed over
  // as further places to look.
  const browser = findProgram(["MiniBrowser"], libraryFolders().map((folder) => join(folder, "MiniBrowser")));
  return driver && screen && browser ? { driver, screen, browser } : null;
}

function libraryFolders(): string[] {
  const within = (folder: string) => {
    try {
      return readdirSync(folder).map((name) => join(folder, name));
    } catch {
      // A folder that doesn't exist on this system, such as /usr/lib64, counts as empty.
      return [];
    }
  };
  const libraries = ["/usr/lib", "/usr/lib64", "/usr/libexec"].flatMap((folder) => [folder, ...within(folder).filter((path) => path.endsWith("-linux-gnu"))]);
  // "/usr/lib/x86_64-linux-gnu/webkit2gtk-4.1" and "/usr/libexec/webkitgtk-6.0" fit; a name with
  // anything after the version doesn't.
  return libraries.flatMap(within).filter((path) => /\/webkit2?gtk-[\d.]+$/.test(path));
}

/** A driver knows whether the page has loaded, but gets no word of its console; a browser of its own writes that down. */
export const visitInWebKit: VisitPage = async (url, { programs, profileFolder }) => {
  const webkit = findWebKit();
  if (!webkit) throw new Error("WebKit isn't installed.");
  const running: ProcessGroup[] = [];
  const errors = new Findings();
  const start = (program: string, args: string[], onLine: (line: string) => void = () => {}, env: NodeJS.ProcessEnv = {}) => {
    let rest = "";
    const group = programs.start(program, args, {
      cwd: profileFolder, env,
      onOutput: (_source, text) => {
        const lines = (rest + text).split("\n");
        // The last piece may be half a line and waits for the next output: "CONSOLE ER" and "ROR
        // x\n" reach onLine as one line. Text that never gets its line break is not passed on.
        rest = lines.pop() ?? "";
        lines.forEach(onLine);
      },
    });
    running.push(group);
    return group;
  };

  try {
    // With -displayfd 1, Xvfb picks a free display number itself and writes it to its output once
    // it is ready. If it ends before that, the promise rejects; after that, the rejection has no
    // effect.
    const screen = await new Promise<string>((resolve, reject) => {
      const { ended } = start(webkit.screen, ["-displayfd", "1", "-screen", "0", "1280x800x24", "-nolisten", "tcp"], (line) => {
        if (/^\d+$/.test(line)) resolve(line);
      });
      void ended.then(() => reject(new Error("WebKit has no screen.")));
    });
    // Each browser gets a home of its own, so the two share no cookies or cache. GDK_BACKEND keeps
    // them on the invisible screen even on a Wayland desktop.
    const homes = await Promise.all(["driven", "read"].map(async (name) => {
      const home = join(profileFolder, name);
      await mkdir(home);
      return { DISPLAY: `:${screen}`, WAYLAND_DISPLAY: "", GDK_BACKEND: "x11", XDG_DATA_HOME: home, XDG_CACHE_HOME: home, XDG_CONFIG_HOME: home };
    }));
    start(webkit.browser, [consoleSwitch, url], (line) => {
      const [, place = "", error] = /^(?:(\S+): )?CONSOLE (?:\w+ )?ERROR (.+)$/.exec(line) ?? [];
      if (error) errors.add(error, place && `(${place})`);
    }, homes[1]);
    // The driver starts any program for whoever asks, web pages included. They can try all ports, but not all addresses of this machine.
    const [host, port] = [`127.${randomInt(1, 255)}.${randomInt(256)}.${randomInt(1, 255)}`, randomInt(20_000, 32_000)];
    start(webkit.driver, [`--host=${host}`, `--port=${port}`], undefined, homes[0]);
    const loadMs = await drive(`http://${host}:${port}`, webkit.browser, url);
    if (loadMs === null) return { loaded: false, error: "The page has not loaded.", consoleErrors: errors.all };
    // The reading browser was started before the driver, so this pause gives it time for late
    // errors too.
    await pause(settleMs);
    return { loaded: true, loadMs, consoleErrors: errors.all };
  } finally {
    await Promise.all(running.map((group) => group.end()));
  }
};

/** How long the page has taken to load; null for one that has not. */
async function drive(driver: string, browser: string, url: string): Promise<number | null> {
  // WebDriver wraps its answers in "value", errors included. An error therefore passes this parse,
  // and callers must look at what they got.
  const call = async (path: string, body: object) => {
    const response = await fetch(driver + path, { method: "POST", body: JSON.stringify(body), signal: AbortSignal.timeout(longestLoadMs) });
    return z.object({ value: z.unknown() }).parse(await response.json()).value;
  };
  const deadline = performance.now() + longestStartMs;
  // A refused connection counts as not ready yet. The driver is asked again every 100 ms, for 30
  // seconds at most.
  while (!(await fetch(`${driver}/status`).then(({ ok }) => ok, () => false))) {
    if (performance.now() > deadline) throw new Error("WebKit doesn't start.");
    await pause(100);
  }
  const capabilities = { alwaysMatch: { "webkitgtk:browserOptions": { binary: browser, args: ["--automation"] } } };
  // A refusal has no sessionId, so the visit fails here.
  const { sessionId } = z.object({ sessionId: z.string() }).parse(await call("/session", { capabilities }));
  const startedAt = performance.now();
  // By default the driver answers once the page has loaded, so the time around this call is the
  // load time. The answer itself isn't looked at; the script below decides.
  await call(`/session/${sessionId}/url`, { url });
  const loadMs = Math.round(performance.now() - startedAt);
  // Where it finds nothing, it stays.
  const isLoaded = await call(`/session/${sessionId}/execute/sync`, { script: 'return location.href !== "about:blank"', args: [] });
  // Compared with true, since an error object would also count as truthy.
  return isLoaded === true ? loadMs : null;
}
