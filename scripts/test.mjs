/*
 * Runs the checks as child processes in two rounds: types, lint, build and unit tests side by
 * side, then the browser flows, which start only if the whole first round passed.
 */
import { spawn } from "node:child_process";
import { once } from "node:events";
import { ensureChromium, ensurePackages, tool } from "./prepare.mjs";

await Promise.all([ensurePackages(), ensureChromium()]);

let hasFailed = false;

await together(
  step("Types", tool("typescript", "--build")),
  step("Lint", tool("oxlint", "-c", "oxlint.config.mjs", "--deny-warnings")),
  step("Build", ["scripts/build.mjs", "--for-tests"]).then(() => step("First load", ["scripts/check-first-load.mjs"])),
  step("Unit tests", tool("vitest", "run"), { isLong: true }),
);
await together(step("Flows in the browser", tool("@playwright/test", "test"), { isLong: true }));

/** Side by side, so that one run tells all that is wrong. */
async function together(...steps) {
  // A failing command doesn't reject its step but sets `hasFailed`, so the other steps still run
  // to their end and report.
  await Promise.all(steps);
  if (hasFailed) process.exit(1);
}

/** What a long step says is shown as it comes, and that of others in one piece. */
async function step(name, command, { isLong = false } = {}) {
  const start = performance.now();
  const said = [];
  const hear = (text) => (isLong ? process.stdout.write(text) : said.push(text));
  const colour = process.stdout.isTTY ? { FORCE_COLOR: "1" } : {};
  // `process.env` comes last, so a FORCE_COLOR that is already set there wins.
  const running = spawn(process.execPath, command, { stdio: ["ignore", "pipe", "pipe"], env: { ...colour, ...process.env } });
  for (const output of [running.stdout, running.stderr]) output.setEncoding("utf8").on("data", hear);
  // Unlike "exit", "close" waits until both output streams have ended, so `said` is complete when
  // it is printed.
  const [status] = await once(running, "close");
  hasFailed ||= status !== 0;
  const seconds = ((performance.now() - start) / 1000).toFixed(1);
  console.log(`\n── ${name}: ${status === 0 ? "" : "failed after "}${seconds} s\n${said.join("")}`);
}
