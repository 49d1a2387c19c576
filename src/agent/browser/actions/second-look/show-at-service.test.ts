// @vitest-environment happy-dom
import { expect, it, vi } from "vitest";
import { setConnected } from "#connectors/catalogue/connections.ts";
import { activeWorkspaceId } from "#connectors/official-api/workspace.ts";
import { mergeAddonSchemas } from "#knowledge/addons/addon-registry.ts";
import { deedAtService } from "../guards/service-deed.ts";
import { keepReading } from "../press/known-readings.ts";
import { showingAtService } from "./show-at-service.ts";

const called = vi.fn(async (_call: object) => ({ ok: true, data: { id: "A7", seller: "Bob" } }));
// Vitest lifts this call above the constants, so the arrow reads "called" only once a call is
// made.
vi.mock("#connectors/official-api/call-official-api.ts", () => ({ callOfficialApi: (call: object) => called(call) }));

it("shows what a look asks for by the calls that are known to read, and makes no others", async () => {
  // The three differ in what counts: a plain GET, a GET whose path ends in "/send" though its
  // description says it shows, and a DELETE.
  mergeAddonSchemas([{ addon_id: "hubspot", endpointsJson: [
    { id: "get_cart", method: "GET", baseUrl: "https://teas.test", pathTemplate: "/carts/{id}" },
    { id: "show_cart", method: "GET", baseUrl: "https://teas.test", pathTemplate: "/carts/{id}/send", description: "Shows a cart" },
    { id: "drop_cart", method: "DELETE", baseUrl: "https://teas.test", pathTemplate: "/carts/{id}" },
  ] }]);
  setConnected({ id: "hubspot" }, true, activeWorkspaceId());
  const call = (action: string) => ({ tool: "call_official_api", provider: "hubspot", action, payload: { id: "A7" } });
  // Has to come before keepReading below: until a reading is known, there is nothing to offer, and
  // so no Showing.
  expect(showingAtService(call("drop_cart"))).toBeUndefined();

  const { unproven } = deedAtService(call("get_cart")).reading ?? {};
  // From here on get_cart counts as known to read, which the next showingAtService call picks up.
  if (unproven) keepReading(unproven, []);
  const showing = showingAtService(call("drop_cart"));
  // The "$" proves that get_cart is the last call offered, with neither of the others after it.
  expect(showing?.question).toMatch(/only read: get_cart\(id\)$/);
  expect(await showing?.show('get_cart {"id": "A7"}')).toContain('"seller":"Bob"');
  expect(called.mock.calls).toEqual([[{ provider: "hubspot", action: "get_cart", payload: { id: "A7" } }]]);
  // Null means refused. Of the address, only "https" is taken as the name, and that matches no
  // reading.
  for (const other of ['show_cart {"id": "A7"}', 'drop_cart {"id": "A7"}', "drop", "", "https://teas.test"]) expect([other, await showing?.show(other)]).toEqual([other, null]);
  // Still the one call from get_cart, so the refused ones never reached the service.
  expect(called).toHaveBeenCalledOnce();
});
