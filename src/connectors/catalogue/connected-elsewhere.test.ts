// @vitest-environment happy-dom
import { expect, it } from "vitest";
import { isConnectorConnected, setConnected } from "./connections.ts";
import { buildConnectorCatalog } from "./connector-catalog.ts";
import { connectedElsewhere } from "./connected-elsewhere.ts";

it("tells where an app has its key that a project asks for", () => {
  const square = buildConnectorCatalog().find(({ officialProviderId }) => officialProviderId === "square");
  if (!square) throw new Error("Square is gone from the catalogue.");
  expect(connectedElsewhere(square)).toBe("");
  setConnected(square, true, "default");
  expect(isConnectorConnected(square, "tea_corner")).toBe(false);
  expect(connectedElsewhere(square)).toBe("chats without a project");
});
