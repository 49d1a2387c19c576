/*
 * Sends a snapshot of one project's autopilot state to the gateway once its strings have been
 * scrubbed, with the cached bridge token or else the paired fleet token as its key.
 */
import { scrubSensitiveText } from "#common/guards/data-safety/scrub-sensitive-text.ts";
import { getPairedFleetToken } from "#platform/account-identity.ts";
import { loadCachedBridgeTokens } from "#platform/bridge-tokens.ts";
import { askGateway, isGatewayOpen } from "#settings/ask-gateway.ts";
import type { ProjectRecord } from "../project-records.ts";

const longestWaitMs = 10_000;

/** So that the owner can follow the autopilot from elsewhere. Never fails; nothing leaves without a gateway and a key. */
export async function uploadAutopilotStatus(project: ProjectRecord | null): Promise<void> {
  if (!project || !isGatewayOpen()) return;
  const updatedAt = Date.now();
  const key = (await loadCachedBridgeTokens()).token || getPairedFleetToken();
  if (!key) return;
  const { codingPlatform, executionMode, turnBaton, telemetry } = project.workspaceState;
  const status = {
    projectId: project.id, projectName: project.name, codingPlatform, executionMode, turnBaton, telemetry,
    checklist: project.checklist, decisionQueue: project.decisionQueue.slice(0, 10), bridgeTranscript: project.bridgeTranscript.slice(0, 15),
    updatedAt,
  };
  // JSON.stringify calls the replacer at each depth, so a string deep in the transcript is
  // scrubbed just like the project's name. Parsing the result gives askGateway an object again,
  // built from the scrubbed text and not from the live record.
  const withoutSecrets = JSON.stringify(status, (_name, value: unknown) => (typeof value === "string" ? scrubSensitiveText(value).scrubbedText : value));
  await askGateway("/v1/autopilot/status", { body: JSON.parse(withoutSecrets) as object, headers: { "x-vyra-device-key": key }, longestWaitMs });
}
