// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { request } from "#platform/http/request.ts";
import { setShellBridge, type ShellBridge } from "#platform/shell/shell-bridge.ts";
import { BrandConfig } from "#settings/brand-config.ts";
import { normalizeProjectRecord } from "../project-records.ts";
import { uploadAutopilotStatus } from "./status-upload.ts";

vi.mock("#platform/http/request.ts");
const sent = vi.mocked(request);
const fleetToken = "f".repeat(64);

beforeEach(() => {
  localStorage.clear();
  sent.mockResolvedValue({ ok: true, response: Response.json({}) });
});
afterEach(() => setShellBridge(null));

const project = normalizeProjectRecord({
  id: "proj_tea", name: "Tea", path: "/tea",
  bridgeTranscript: Array.from({ length: 20 }, (_, index) => ({
    id: `br_${index}`, projectId: "proj_tea", timestamp: 1, sender: "VYRA_DIRECTOR", platform: "", summary: "", verificationStatus: "pending",
    fullPayload: "Use STRIPE_SECRET_KEY=abcdefghijkl for the test.",
  })),
});

it("sends nothing without a gateway and a key, and no secret with them", async () => {
  await uploadAutopilotStatus(project);
  vi.spyOn(BrandConfig, "activeCloudGatewayUrl", "get").mockReturnValue("https://gateway.test");
  await uploadAutopilotStatus(project);
  expect(sent).not.toHaveBeenCalled();

  localStorage.setItem("svbitsv_ozluhy_ghobj_amdss_d8", fleetToken);
  await uploadAutopilotStatus(project);
  expect(sent).toHaveBeenLastCalledWith("https://gateway.test/v1/autopilot/status", expect.objectContaining({
    method: "POST", headers: expect.objectContaining({ "x-vyra-device-key": fleetToken }) as unknown,
  }));
  const body = String(sent.mock.lastCall?.[1]?.body);
  expect(JSON.parse(body)).toMatchObject({ projectId: "proj_tea", codingPlatform: "zerudoravoz", turnBaton: { activeTurnOwner: "IDLE" }, bridgeTranscript: { length: 15 } });
  expect(body).not.toContain("abcdefghijkl");

  setShellBridge({ getBridgeAuthToken: async () => ({ ok: true, token: "own", mediaReadToken: "" }) } as Partial<ShellBridge> as ShellBridge);
  await uploadAutopilotStatus(project);
  expect(sent.mock.lastCall?.[1]?.headers).toMatchObject({ "x-vyra-device-key": "own" });
});
