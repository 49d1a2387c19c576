// @vitest-environment happy-dom
import { expect, it } from "vitest";
import { dockedBrowserAgent } from "#agent/browser/core/docked-browser-agent.ts";
import { setShellBridge, type ShellBridge } from "#platform/shell/shell-bridge.ts";
import { projectHub } from "#projects/hub/project-hub.ts";
import { folderOfApp, noteFolderOfApp } from "#workbench/card-context/app-folders.ts";
import { bringBackApp, showsOtherApp } from "./bring-back-app.ts";

it("brings a project's app back at another port where that of another project has taken its own", async () => {
  const url = "http://localhost:5173/menu";
  // In this shell, a start with a port hint finds the port taken, and one without gets 5174.
  // `bringBackApp` therefore has to ask twice. A status is running for "/oak" alone.
  const qaManageDevServer: ShellBridge["qaManageDevServer"] = async ({ action, cwd = "", portHint }) => {
    if (action === "status") return { ok: true, cwd, ...(cwd === "/oak" && { running: true, url }) };
    return portHint ? { ok: false, cwd, isPortTaken: true, error: "Taken" } : { ok: true, cwd, running: true, url: "http://localhost:5174/" };
  };
  setShellBridge({ qaManageDevServer } as Partial<ShellBridge> as ShellBridge);
  const turnTo = (name: string) => projectHub.upsertProjectFromIdentityLock({ companyName: name, projectName: name, projectPath: `/${name}` });
  // Both projects are noted at the same address, so the address alone doesn't tell whose app
  // answers.
  for (const name of ["tea", "oak"]) noteFolderOfApp(url, `/${name}`);
  await turnTo("oak");
  // Adds a new tab at each call, so that it belongs to the project on screen by then.
  const isOthers = () => showsOtherApp(dockedBrowserAgent.addTab({ url }).id, url);
  expect(await isOthers()).toBe(false);
  await turnTo("tea");
  expect(await isOthers()).toBe(true);
  // The path is kept and the origin replaced: "/menu" at port 5173 becomes "/menu" at 5174.
  expect(await bringBackApp(url)).toEqual({ url: "http://localhost:5174/menu" });
  // With a third project on screen, "/tea" can't come from the current one; it has to be what
  // `bringBackApp` noted for the new address.
  await turnTo("garden");
  expect(folderOfApp("http://localhost:5174/")).toBe("/tea");
});
