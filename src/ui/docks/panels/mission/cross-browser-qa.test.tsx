// @vitest-environment happy-dom
import { act } from "react";
import { createRoot } from "react-dom/client";
import { expect, it } from "vitest";
import { setShellBridge, type ShellBridge } from "#platform/shell/shell-bridge.ts";
import { noteRunningApp } from "#workbench/card-context/running-apps.ts";
import { CrossBrowserQa } from "./CrossBrowserQa.tsx";

// React's act warns unless this global flag is true, so it is set before the first render.
Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true });

it("checks the page in front, else the project's app where it runs", async () => {
  setShellBridge({ qaCrossBrowserRun: async () => ({ ok: false, error: "" }) } as Partial<ShellBridge> as ShellBridge);
  // Only "/shop" gets a running app, so "/bank" below has none to fall back on.
  noteRunningApp("/shop", "http://127.0.0.1:46951/");
  const page = document.createElement("div");
  const root = createRoot(page);
  const addressFor = async (currentUrl: string, workspacePath: string) => {
    // Each call renders into the same root, so the later ones are updates with new props. Waiting
    // for act lets effects settle before the title is read.
    await act(async () => root.render(<CrossBrowserQa currentUrl={currentUrl} workspacePath={workspacePath} />));
    return page.querySelector("span[title]")?.getAttribute("title");
  };
  expect(await addressFor("http://shop.test/", "/shop")).toBe("http://shop.test/");
  expect(await addressFor("", "/shop")).toBe("http://127.0.0.1:46951/");
  // A file address doesn't count as a page to check, and no app was noted for "/bank", so the
  // preset local address is left.
  expect(await addressFor("file:///shop/index.html", "/bank")).toBe("http://127.0.0.1:5173");
  await act(async () => root.unmount());
});
