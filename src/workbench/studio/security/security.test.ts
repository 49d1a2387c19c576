import { beforeEach, expect, it } from "vitest";
import { auditResponseHeaders } from "./header-audit.ts";
import { runPreDeployLaunchpad } from "./launchpad.ts";
import { securityShield } from "./security-shield.ts";

const strict = { "Content-Security-Policy": "default-src 'self'; frame-ancestors 'self'", "x-content-type-options": "NOSNIFF" };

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
  expect(found.map(({ id, severity }) => `${id.replace(/^sec_|_http.*$/g, "")} ${severity}`)).toEqual(expected);
});

beforeEach(() => securityShield.clearAll());

it("keeps the findings of a source until it is scanned again or the owner dismisses them", async () => {
  const leak = `const key = "ghp_${"a1".repeat(12)}";`;
  const [finding] = securityShield.ingestFileScan("a.ts", leak);
  securityShield.ingestHeaderAudit("http://localhost:3000/", {});
  expect(securityShield.getSnapshot()).toMatchObject({ status: "red", criticalCount: 1, warningCount: 2 });
  expect((await runPreDeployLaunchpad({})).readyToDeploy).toBe(false);
  securityShield.dismissFinding(finding?.id ?? "");
  expect(securityShield.getSnapshot()).toMatchObject({ status: "amber", criticalCount: 0 });
  expect((await runPreDeployLaunchpad({})).readyToDeploy).toBe(true);
  expect((await runPreDeployLaunchpad({ consoleErrorsCount: 2 })).readyToDeploy).toBe(false);

  securityShield.ingestFileScan("a.ts", leak);
  securityShield.ingestFileScan("a.ts", "");
  securityShield.ingestHeaderAudit("http://localhost:3000/", strict);
  expect(securityShield.getSnapshot()).toMatchObject({ status: "green", findings: [], lastScannedTarget: "http://localhost:3000/" });
});
