// @vitest-environment happy-dom
import { afterEach, expect, it } from "vitest";
import { setConnected } from "#connectors/catalogue/connections.ts";
import { activeWorkspaceId } from "#connectors/official-api/workspace.ts";
import { mergeAddonSchemas } from "#knowledge/addons/addon-registry.ts";
import { setShellBridge, type ShellBridge } from "#platform/shell/shell-bridge.ts";
import { deedAtService } from "../../browser/actions/guards/service-deed.ts";
import { keepReading } from "../../browser/actions/press/known-readings.ts";
import type { Meant } from "./finder.ts";
import { findRecordAtService } from "./record-at-service.ts";

// The bridge is shared state of its module, so it is taken away again after the test.
afterEach(() => setShellBridge(null));

it("tells what a service has there until now, once the call for that is known to only read", async () => {
  // Each entry is an endpoint's id, method and path. The first two read a single guest and the
  // whole list, and the others change something.
  const calls = [["get_guest", "GET", "/guests/{id}"], ["next_guest", "GET", "/guests"], ["remove_guest", "DELETE", "/guests/{id}"], ["refund", "POST", "/guests/{id}/refund"], ["clear", "DELETE", "/guests"]];
  mergeAddonSchemas([{ addon_id: "hubspot", endpointsJson: calls.map(([id, method, pathTemplate]) => ({ id, method, pathTemplate, baseUrl: "https://teas.test" })) }]);
  setConnected({ id: "hubspot" }, true, activeWorkspaceId());
  const asked: string[] = [];
  setShellBridge({ vaultExecuteSchemaApi: async ({ endpointId, payload }) => {
    asked.push(`${endpointId} ${JSON.stringify(payload)}`);
    return { ok: true, summary: "", data: { id: 7, name: "Tom Hill" } };
  } } as Partial<ShellBridge> as ShellBridge);
  const call = (action: string, payload = {}) => ({ tool: "call_official_api", provider: "hubspot", action, payload });
  const find = (...given: Parameters<typeof call>) => findRecordAtService({ action: call(...given) } as Partial<Meant> as Meant);

  // Nothing has shown yet that get_guest only reads, so it isn't called, and the finder stays
  // silent.
  expect(await find("remove_guest", { id: 7 })).toEqual([]);
  const { unproven } = deedAtService(call("get_guest", { id: 7 })).reading ?? {};
  // From here on get_guest counts as a call that only reads.
  if (unproven) keepReading(unproven, []);
  expect((await find("remove_guest", { id: 7 })).join()).toContain("Tom Hill");
  // "/guests/{id}" is the beginning of the refund's path, so the same reading serves it.
  expect((await find("refund", { id: 7, sum: 90 })).join()).toContain("Tom Hill");
  // Clearing the list would need next_guest, which is not among the readings kept.
  expect(await find("clear")).toEqual([]);
  // Two calls in all: none for the first and last search, and the refund's sum is not passed on.
  expect(asked).toEqual(['get_guest {"id":7}', 'get_guest {"id":7}']);
});
