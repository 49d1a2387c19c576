// @vitest-environment happy-dom
import { expect, it } from "vitest";
import { storedOwnersKeys, takeOwnersNews } from "#platform/storage/owners-store.ts";
import { getConnectorScopes, isConnectorConnected, setConnected, setConnectorScope } from "./connections.ts";
import { buildConnectorCatalog } from "./connector-catalog.ts";
import { connectedElsewhere } from "./connected-elsewhere.ts";

const square = buildConnectorCatalog().find(({ officialProviderId }) => officialProviderId === "square");
// Fails the whole file at once with a clear reason, and lets the tests use square without checking
// for undefined.
if (!square) throw new Error("Square is gone from the catalogue.");

it("tells where an app has its key that a project asks for", () => {
  expect(connectedElsewhere(square)).toBe("");
  // "default" is the workspace of chats outside any project, so the switch set here doesn't reach
  // "tea_corner".
  setConnected(square, true, "default");
  expect(isConnectorConnected(square, "tea_corner")).toBe(false);
  expect(connectedElsewhere(square)).toBe("chats without a project");
});

it("what the owner lets the agent do at a service holds in all his browsers", () => {
  // An earlier version has kept it in one browser alone.
  localStorage.setItem("daravor_workspace_universal_connections_v1_tea", '{"square":true}');
  // The value written straight into localStorage must already count here, before anything has been
  // saved through setConnected.
  expect(isConnectorConnected(square, "tea")).toBe(true);
  setConnectorScope(square, "read", false, "tea");
  // Copying the stored texts, clearing localStorage and handing them back plays the part of a
  // second browser. The last check holds only if both the connection and the scope are among the
  // copied keys.
  const texts = Object.fromEntries(storedOwnersKeys().map((key) => [key, localStorage.getItem(key) ?? "{}"]));
  localStorage.clear();
  takeOwnersNews({ texts });
  expect([isConnectorConnected(square, "tea"), getConnectorScopes(square, "tea")["read"]]).toEqual([true, false]);
});
