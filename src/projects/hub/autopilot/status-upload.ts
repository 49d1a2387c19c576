import { scrubSensitiveText } from "#common/guards/data-safety/scrub-sensitive-text.ts";
import { getPairedFleetToken } from "#platform/account-identity.ts";
import { loadCachedBridgeTokens } from "#platform/bridge-tokens.ts";
import { request } from "#platform/http/request.ts";
import { BrandConfig } from "#settings/brand-config.ts";
import { isLocalOnly } from "#settings/chosen-model.ts";
import { loadSettings } from "#settings/settings-store.ts";
import type { ProjectRecord } from "../project-records.ts";

const longestWaitMs = 10_000;

/** So that the owner can follow the autopilot from elsewhere. Never fails; nothing leaves without a gateway and a key. */
export async function uploadAutopilotStatus(project: ProjectRecord | null): Promise<void> {
  const gateway = BrandConfig.activeCloudGatewayUrl;
  if (!project || !gateway || isLocalOnly(loadSettings())) return;
  const updatedAt = Date.now();
  const key = (await loadCachedBridgeTokens()).token || getPairedFleetToken();
  if (!key) return;
  const { codingPlatform, executionMode, turnBaton, telemetry } = project.workspaceState;
  const status = {
    projectId: project.id, projectName: project.name, codingPlatform, executionMode, turnBaton, telemetry,
    checklist: project.checklist, decisionQueue: project.decisionQueue.slice(0, 10), bridgeTranscript: project.bridgeTranscript.slice(0, 15),
    updatedAt,
  };
  await request(`${gateway}/v1/autopilot/status`, {
    method: "POST",
    headers: { "Content-Type": "application/json", "x-vyra-device-key": key },
    body: JSON.stringify(status, (_name, value: unknown) => (typeof value === "string" ? scrubSensitiveText(value).scrubbedText : value)),
    signal: AbortSignal.timeout(longestWaitMs),
    via: "host",
    isOwnersAddress: true,
  });
}
