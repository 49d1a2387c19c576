// @vitest-environment happy-dom
import { beforeEach, expect, it } from "vitest";
import { setShellBridge, type ShellBridge } from "#platform/shell/shell-bridge.ts";
import { projectHub } from "#projects/hub/project-hub.ts";
import { checkProject, describeReleaseStanding, followCheckedFiles } from "./check-project.ts";
import { auditResponseHeaders } from "./header-audit.ts";
import { runPreDeployLaunchpad } from "./launchpad.ts";
import { securityShield } from "./security-shield.ts";

/**
 * Headers that leave nothing to report. "NOSNIFF" counts although it is in capitals. A row that
 * spreads these and sets "Content-Security-Policy" replaces the policy only because the key is
 * spelled the same; in other letters it would stand beside the first.
 */
const strict = { "Content-Security-Policy": "default-src 'self'; frame-ancestors 'self'", "x-content-type-options": "NOSNIFF" };

// Each row holds an address, its headers and the expected findings in their order. Without
// headers, a missing policy is critical for shop.test but only a warning on localhost, and
// 'unsafe-eval' is let pass on 127.0.0.1. A wildcard origin counts only together with credentials.
it.each([
  ["https://shop.test/", {}, ["missing_csp critical", "clickjack warning", "nosniff info"]],
  ["http://localhost:3000/", {}, ["missing_csp warning", "clickjack warning", "nosniff info"]],
  ["https://shop.test/", strict, []],
  ["https://shop.test/", { ...strict, "Access-Control-Allow-Origin": ["*"], "access-control-allow-credentials": "TRUE" }, ["cors_wildcard_creds critical"]],
  ["https://shop.test/", { ...strict, "access-control-allow-origin": "*" }, []],
  ["https://shop.test/", { ...strict, "Content-Security-Policy": "default-src https: *; script-src 'unsafe-eval'; frame-ancestors 'self'" }, ["csp_unsafe_eval warning", "csp_wildcard warning"]],
  ["http://127.0.0.1:5173/", { ...strict, "Content-Security-Policy": "script-src 'unsafe-eval'; frame-ancestors 'self'" }, []],
])("tells what %s leaves open with %j", (url, headers, expected) => {
  const found = auditResponseHeaders(url, headers);
  // Cuts an id down to its rule: the leading "sec_" goes, and so does everything from "_http" on.
  expect(found.map(({ id, severity }) => `${id.replace(/^sec_|_http.*$/g, "")} ${severity}`)).toEqual(expected);
});

// All tests share one store. This empties its findings but neither its folder nor the stored
// dismissals, so each test turns to folders of its own.
beforeEach(() => securityShield.clearAll());

it("keeps the findings of a source until it is scanned again or the owner dismisses them", async () => {
  securityShield.turnTo("/lamps");
  const leak = `const key = "ghp_${"a1".repeat(12)}";`;
  const [finding] = securityShield.ingestFileScan("a.ts", leak);
  securityShield.ingestHeaderAudit("http://localhost:3000/", {});
  // The leaked key is the critical one. The missing policy and the clickjack finding are the two
  // warnings; nosniff is info and enters neither count.
  expect(securityShield.getSnapshot()).toMatchObject({ status: "red", criticalCount: 1, warningCount: 2 });
  expect((await runPreDeployLaunchpad({})).readyToDeploy).toBe(false);
  securityShield.dismissFinding(finding?.id ?? "");
  // The dismissed leak drops out of the counts at once. The two warnings stay, which makes amber,
  // and they don't hold up a release, while two console errors do.
  expect(securityShield.getSnapshot()).toMatchObject({ status: "amber", criticalCount: 0 });
  expect((await runPreDeployLaunchpad({})).readyToDeploy).toBe(true);
  expect((await runPreDeployLaunchpad({ consoleErrorsCount: 2 })).readyToDeploy).toBe(false);

  // The same leak one line further down stays dismissed, so an edit above it doesn't bring it
  // back.
  securityShield.ingestFileScan("a.ts", `\n${leak}`);
  expect(securityShield.getSnapshot()).toMatchObject({ criticalCount: 0 });
  securityShield.ingestFileScan("a.ts", `${leak}\nconst other = "ghp_${"b2".repeat(12)}";`);
  expect(securityShield.getSnapshot()).toMatchObject({ criticalCount: 1, findings: [{ line: 2 }, {}, {}, {}] });
  // A scan that finds nothing still replaces what its source had, so both sources end up empty.
  securityShield.ingestFileScan("a.ts", "");
  securityShield.ingestHeaderAudit("http://localhost:3000/", strict);
  expect(securityShield.getSnapshot()).toMatchObject({ status: "green", findings: [], lastScannedTarget: "http://localhost:3000/" });
});

it("still knows what the owner has dismissed once the project's folder has been moved", async () => {
  // The project has to be known before the dismissal, which is then stored under its id. Stored
  // under the folder alone, it would be lost with the move.
  await projectHub.upsertProjectFromIdentityLock({ projectName: "Chairs", projectPath: "/chairs" });
  securityShield.turnTo("/chairs");
  const [finding] = securityShield.ingestFileScan("a.ts", `const key = "ghp_${"c3".repeat(12)}";`);
  securityShield.dismissFinding(finding?.id ?? "");
  await projectHub.upsertProjectFromIdentityLock({ projectName: "Chairs", projectPath: "/work/chairs" });
  expect(securityShield.dismissedIn("/work/chairs")).toHaveLength(1);
});

it("shows again what the owner has dismissed about the running app, also after another check", async () => {
  securityShield.turnTo("/tables");
  // The empty value takes the place of the strict one and leaves exactly one finding.
  const audit = () => securityShield.ingestHeaderAudit("http://localhost:3000/", { ...strict, "x-content-type-options": "" });
  securityShield.dismissFinding(audit()[0]?.id ?? "");
  // The second audit finds the same thing again, but the store marks it as resolved by its id and
  // returns only open findings. Recalling clears that mark, so the finding shows without a new
  // audit.
  expect(audit()).toEqual([]);
  expect(securityShield.getSnapshot().findings).toEqual([]);
  await securityShield.recallDismissed();
  expect(securityShield.getSnapshot().findings).toHaveLength(1);
});

it("calls no project ready by what was found in another one, or before its files changed", async () => {
  const finding = { id: "sec_x", category: "client_secret_leak", severity: "critical", title: "", detail: "", source: "a.ts", remediation: "", detectedAt: 1 } as const;
  let filesState = "1";
  const check = { id: "tsc", label: "", passed: true, blocking: true, severity: "pass", detail: "", durationMs: 0 } as const;
  // The fake shell reports the leak for each folder but "/tea", and reads filesState at the time
  // of the call, so the test can change the files later.
  setShellBridge({
    studioReadFilesState: async () => ({ ok: true, filesState }),
    invoke: async (channel: string, { workspaceRoot }: { workspaceRoot: string }) => (channel === "ide:pre-deploy-launchpad-run"
      ? { ok: true, readyToDeploy: true, filesState, checks: [check, { ...check, id: "security_shield" }, { ...check, id: "slopsquatting", passed: false }], findings: workspaceRoot === "/tea" ? [] : [finding] }
      : { ok: true, blockedForDeploy: false, findings: [] }),
  } as unknown as ShellBridge);
  const request = { address: "", consoleErrorsCount: null };
  await checkProject({ cwd: "/coffee", ...request });
  // The shell calls "/coffee" ready, yet the finding it sends along blocks the release.
  expect(describeReleaseStanding("/coffee")).toMatchObject({ isBlocked: true, text: expect.stringContaining("keys and passwords") });
  expect(describeReleaseStanding("/tea").text).toBe("This version has not been checked.");
  await checkProject({ cwd: "/tea", ...request });
  expect(securityShield.getSnapshot().findings).toEqual([]);
  expect(describeReleaseStanding("/tea").isReady).toBe(true);
  // A new state of the files makes the passed check of "/tea" void, once followCheckedFiles has
  // compared them.
  filesState = "2";
  await followCheckedFiles();
  expect(describeReleaseStanding("/tea").isReady).toBe(false);
});
