// @vitest-environment happy-dom
import { expect, it, vi } from "vitest";
import { request } from "#platform/http/request.ts";
import { askGateway } from "./ask-gateway.ts";
import { BrandConfig } from "./brand-config.ts";

vi.mock("#platform/http/request.ts");

it.each([
  ['{"ticket":7}', { ok: true, body: { ticket: 7 } }],
  ["", { ok: true }],
  ["<!doctype html><title>Hotel</title>", { ok: false, error: expect.stringContaining("sign-in page of a network") }],
])("takes %j for an answer only where it is one", async (text, answer) => {
  vi.spyOn(BrandConfig, "activeCloudGatewayUrl", "get").mockReturnValue("https://gateway.test");
  vi.mocked(request).mockResolvedValue({ ok: true, response: new Response(text) });
  expect(await askGateway("/v1/support/tickets")).toMatchObject(answer);
});
