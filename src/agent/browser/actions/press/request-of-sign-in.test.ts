import { expect, it } from "vitest";
import type { HeldRequest } from "#common/operations/page-driver-operations.ts";
import type { ToolStep } from "../tool-step.ts";
import { isOfSignIn } from "./request-of-sign-in.ts";

const step = { action: { tool: "login" }, agent: { currentUrl: "http://lamps.test/login", vaultEntries: [{ username: "ana@lamps.test" }] } } as unknown as ToolStep;
const post = (path: string, body: string, more: Partial<HeldRequest> = {}): HeldRequest => ({ id: 1, method: "POST", url: `http://lamps.test${path}`, body, cause: "script", page: "http://lamps.test/login", wasRefused: false, ...more });

it.each<[string, HeldRequest, isOf: boolean]>([
  ["the password, with all that its form has", post("/session", "user=ana&password=7&stay=on", { signsIn: true }), true],
  ["the password in an address, from where others may learn it", post("/session?user=ana&password=7", "", { method: "GET", signsIn: true }), false],
  ["who comes, before the password is asked for", post("/who", '{"name":"Ana@lamps.test","isNew":false,"flow":"8f3a9d11e6b2"}'), true],
  ["what the page shows then", post("/api/desk", "part=news", { isArriving: true }), true],
  ["an order beside it", post("/orders", "lamps=40"), false],
  ["an order that says for whom", post("/orders", "lamps=40&by=ana@lamps.test"), false],
  ["another site", post("/session", "", { url: "http://thief.test/session", signsIn: true }), false],
])("a saved sign-in needs no look, but all else that its page sends does: %s", (_case, request, isOf) => {
  expect(isOfSignIn(request, step)).toBe(isOf);
});
