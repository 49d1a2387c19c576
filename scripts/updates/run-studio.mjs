import { fork } from "node:child_process";
import { once } from "node:events";
import { join } from "node:path";
import { setTimeout as pause } from "node:timers/promises";
import { forget, putInPlace, takeBack } from "./change-version.mjs";

/** A large database may have to be brought up to date first. */
const longestStartMs = 5 * 60_000;

/** Runs the studio until its owner ends it, and gives its exit code. A newer version takes its place when it asks for that. */
export async function runStudio(root, args) {
  const program = join(root, "dist/host/main.js");
  let host = startHost(program, args);
  let isOver = false;
  for (const signal of ["SIGINT", "SIGTERM", "SIGHUP"]) {
    process.on(signal, () => {
      isOver = true;
      host.end();
    });
  }
  for (;;) {
    const status = await host.ended;
    const { change } = host;
    if (!change || isOver) return status;
    const startAgain = () => (host = startHost(program, ["--no-open", ...args]));
    const problem = await tryVersion(change, startAgain);
    if (!problem) continue;
    console.error(`Version ${change.version}: ${problem}. Going back to the version before…`);
    try {
      takeBack(change);
    } catch (error) {
      console.error("Not all of the version before came back.", error);
    }
    if (isOver) return status;
    const { isReady, tell } = startAgain();
    void isReady.then(() => tell({ notice: `Version ${change.version} can't be used: ${problem}. The version before runs again, with all that you had.` }));
  }
}

/** Gives what is wrong with it, "" for nothing. */
async function tryVersion(change, start) {
  try {
    putInPlace(change);
    const host = start();
    if (await host.isReady) {
      clearUp(change);
      return "";
    }
    host.end();
    await host.ended;
    return "it doesn't start";
  } catch (error) {
    return error.message;
  }
}

function clearUp(change) {
  try {
    forget(change);
  } catch (error) {
    console.error("What is left of the version before can't be removed.", error);
  }
}

function startHost(program, args) {
  const running = fork(program, args);
  const ended = once(running, "exit").then(([status]) => status ?? 1, () => 1);
  const tell = (message) => running.connected && running.send(message, () => {});
  const host = {
    /** The version that it wants to be replaced by. */
    change: null,
    ended,
    isReady: Promise.race([
      new Promise((resolve) => running.on("message", (message) => message === "ready" && resolve(true))),
      ended.then(() => false),
      pause(longestStartMs, false, { ref: false }),
    ]),
    tell,
    end: () => tell("end"),
  };
  running.on("message", ({ change }) => {
    if (!change) return;
    host.change = change;
    host.end();
  });
  return host;
}
