// @vitest-environment happy-dom
import { expect, it, vi } from "vitest";
import type { DockedBrowserAgent } from "#agent/browser/core/contract.ts";
import { setShellBridge, type ShellBridge } from "#platform/shell/shell-bridge.ts";
import { checkProject } from "#workbench/studio/security/check-project.ts";
import { checkRelease } from "./check-release.ts";

// With the check itself mocked, only the arguments that checkRelease works out for it are tested.
vi.mock("#workbench/studio/security/check-project.ts");

// The last column is null, not 0, for the foreign app: its errors aren't counted at all, which
// differs from a page without errors.
it.each([
  ["at its usual port", "http://localhost:3000/cart", "http://localhost:3000/", 1],
  ["at the next port, as its own was taken", "http://localhost:3001/cart", "http://localhost:3001", 1],
  ["and another app is in front", "http://localhost:4000/", "http://localhost:3000/", null],
])("counts the page's errors where the project's app is open %s", async (_case, currentUrl, address, consoleErrorsCount) => {
  // Only an address at port 3001 passes for the project's own, so port 4000 stays foreign though
  // it is local too.
  setShellBridge({ qaServesProject: async ({ url }: { url: string }) => ({ ok: true, isOwn: url.includes(":3001") }) } as unknown as ShellBridge);
  const agent = { projectInfo: { projectPath: "/tea", targetUrl: "http://localhost:3000/" }, currentUrl, recentConsoleErrors: ["TypeError: x is undefined"] };
  await checkRelease(agent as unknown as DockedBrowserAgent, "/tea");
  // Looks at the newest call, so those of earlier cases don't matter.
  expect(checkProject).toHaveBeenLastCalledWith(expect.objectContaining({ address, consoleErrorsCount }));
});
