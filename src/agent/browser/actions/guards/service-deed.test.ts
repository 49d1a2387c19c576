// @vitest-environment happy-dom
import { expect, it } from "vitest";
import { setConnected } from "#connectors/catalogue/connections.ts";
import { activeWorkspaceId } from "#connectors/official-api/workspace.ts";
import { mergeAddonSchemas } from "#knowledge/addons/addon-registry.ts";
import { deedAtService } from "./service-deed.ts";

it.each([
  [{ email: "ann@home.test" }, "", "email: Whose cart. Without it, all."],
  [{ queryParams: { email: "ann@home.test" } }, "", "email: Whose cart. Without it, all."],
  [{}, "", "Delete carts\nemail (not given): Whose cart. Without it, all."],
  [{ customer: "ann@home.test" }, 'takes no "customer". It is: drop_carts(email: Whose cart. Without it, all.) changes', ""],
])("of a call with %j, it is told what the service's document says, or that it takes no such field", (payload, problem, meaning) => {
  const fields = [{ name: "email", place: "query", about: "Whose cart. Without it, all." }];
  mergeAddonSchemas([{ addon_id: "hubspot", endpointsJson: [{ id: "drop_carts", method: "DELETE", baseUrl: "https://teas.test", pathTemplate: "/carts", description: "Delete carts", fields }] }]);
  setConnected({ id: "hubspot" }, true, activeWorkspaceId());
  const deed = deedAtService({ tool: "call_official_api", provider: "hubspot", action: "drop_carts", payload });
  expect(deed.problem).toContain(problem);
  expect(deed.meaning ?? "").toContain(meaning);
});
