// @vitest-environment happy-dom
import { expect, it } from "vitest";
import { setConnected } from "#connectors/catalogue/connections.ts";
import { activeWorkspaceId } from "#connectors/official-api/workspace.ts";
import { mergeAddonSchemas } from "#knowledge/addons/addon-registry.ts";
import { deedAtService } from "./service-deed.ts";

function connect(endpoints: readonly object[], otherCalls: readonly object[] = []): void {
  mergeAddonSchemas([{ addon_id: "hubspot", otherCalls, endpointsJson: endpoints.map((endpoint) => ({ baseUrl: "https://teas.test", ...endpoint })) }]);
  setConnected({ id: "hubspot" }, true, activeWorkspaceId());
}

it.each([
  [{ email: "ann@home.test" }, "", "email: Whose cart. Without it, all."],
  [{ queryParams: { email: "ann@home.test" } }, "", "email: Whose cart. Without it, all."],
  ["email: ann@home.test", 'takes no "payload"', ""],
  ["", "", "Delete carts\nemail (not given)"],
  ["none", "", "Delete carts\nemail (not given)"],
  [{}, "", "Delete carts\nemail (not given): Whose cart. Without it, all."],
  [{ customer: "ann@home.test" }, 'takes no "customer". It is: drop_carts(email: Whose cart. Without it, all.) changes', ""],
])("of a call with %j, it is told what the service's document says, or that it takes no such field", (payload, problem, meaning) => {
  const fields = [{ name: "email", place: "query", about: "Whose cart. Without it, all." }];
  connect([{ id: "drop_carts", method: "DELETE", pathTemplate: "/carts", description: "Delete carts", fields }]);
  const deed = deedAtService({ tool: "call_official_api", provider: "hubspot", action: "drop_carts", payload });
  expect(deed.problem).toContain(problem);
  expect(deed.meaning ?? "").toContain(meaning);
});

it("the document's words are told of what only reads by its name, and of calls that another takes along", () => {
  connect([
    { id: "next_coupon", method: "GET", pathTemplate: "/coupons/next", description: "It is given out with that" },
    { id: "remove_guest", method: "DELETE", pathTemplate: "/guests/{id}", description: "All that he has paid is refunded" },
    { id: "batch", method: "POST", pathTemplate: "/batch", description: "Makes several calls at once", takesOthers: true },
  ], [{ method: "POST", pathTemplate: "/lists/{list}/clear", about: "All leave it for good" }]);
  const meaningOf = (action: string, payload = {}) => deedAtService({ tool: "call_official_api", provider: "hubspot", action, payload }).meaning;
  expect(meaningOf("next_coupon")).toBe("It is given out with that");
  expect(meaningOf("batch", { calls: [{ method: "delete", path: "/v1/guests/7" }, { method: "POST", path: "/lists/news/clear" }, { method: "POST", path: "/wipe" }] })).toBe(
    "Makes several calls at once\nOf DELETE /v1/guests/7, which it names: All that he has paid is refunded\nOf POST /lists/news/clear, which it names: All leave it for good\nOf POST /wipe, which it names: nobody here knows what that does",
  );
});

it("nothing is sent where a record's name makes another call of it", () => {
  connect([{ id: "delete_draft", method: "DELETE", pathTemplate: "/drafts/{id}", description: "Delete a draft" }], [{ method: "DELETE", pathTemplate: "/drafts/all", about: "Delete all drafts" }]);
  const problemOf = (id: string) => deedAtService({ tool: "call_official_api", provider: "hubspot", action: "delete_draft", payload: { id } }).problem;
  expect([problemOf("all"), problemOf("oolong")]).toEqual([expect.stringContaining("“Delete all drafts”"), ""]);
});
