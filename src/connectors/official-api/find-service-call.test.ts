// @vitest-environment happy-dom
import { beforeEach, expect, it } from "vitest";
import { setConnected, setConnectorScope } from "../catalogue/connections.ts";
import { usualScopes } from "../catalogue/default-scopes.ts";
import { findServiceCall, type WantedCall } from "./find-service-call.ts";
import { activeWorkspaceId } from "./workspace.ts";

/**
 * The connector that the rows share; the lookup itself finds Square in the catalogue by its
 * provider id.
 */
const square = { id: "square", scopes: usualScopes };
/**
 * Switches one scope of Square in the active workspace, the one that a call without `workspaceId`
 * is looked up in.
 */
const allow = (scope: string, isOn: boolean) => void setConnectorScope(square, scope, isOn, activeWorkspaceId());

// Each row starts with Square connected and storage otherwise empty, so a scope that one row
// switches off doesn't reach the next.
beforeEach(() => {
  localStorage.clear();
  setConnected(square, true, activeWorkspaceId());
});

// A row holds the call, a part of the expected id or problem, and what to set up first. "Orders"
// finds search_orders by a whole word, while "loc" is only a piece of "locations" and finds
// nothing.
it.each<[Partial<WantedCall>, string, (() => void)?]>([
  [{ action: "get_order" }, "get_order"],
  [{ action: "getOrder" }, "get_order"],
  [{ action: "Orders" }, "search_orders"],
  [{ query: "What did I sell?" }, "list_locations"],
  [{ endpoint: "/" }, "list_locations"],
  [{ action: "refund_payment" }, "refund_payment"],
  // A changing call is never guessed, nor does another one pass for it.
  [{ action: "refund" }, "has no such call here. It has: list_locations; get_order(order_id)"],
  [{ action: "loc" }, "has no such call here"],
  [{ provider: "jobber" }, 'knows no calls of "jobber"'],
  [{ provider: "stripe" }, "Stripe isn't connected."],
  [{ provider: "Square API", action: "get_order" }, "get_order"],
  [{ provider: "https://connect.squareup.com/v2", action: "get_order" }, "get_order"],
  [{ workspaceId: "tea" }, "Square isn't connected here, only for chats without a project."],
  [{ provider: "GoogleCloud Service-Usage" }, "isn't connected"],
  [{ provider: "google_cloud_service_usage" }, "isn't connected"],
  [{ provider: "scryfall", query: "Opt" }, "find_card"],
  [{ action: "get_order" }, "doesn't let you read", () => allow("read", false)],
  [{ action: "refund_payment" }, "doesn't let you change", () => allow("change", false)],
  [{ action: "get_order" }, "get_order", () => allow("change", false)],
])("%j is %s", (call, expected, given) => {
  // Has to run before the lookup, which reads the scopes at once.
  given?.();
  const found = findServiceCall({ provider: "square", ...call });
  expect("problem" in found ? found.problem : found.endpoint.id).toContain(expected);
});
