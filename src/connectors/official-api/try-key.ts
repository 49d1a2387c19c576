import { isOwnAddon, listAddonSchemas } from "#knowledge/addons/addon-registry.ts";
import { getShellBridge } from "#platform/shell/shell-bridge.ts";
import { describeAnswer } from "./describe-answer.ts";
import { executeAddonSchemaInMain } from "./schema-call.ts";

export type KeyTrial =
  | { kind: "refused"; reason: string; isIncomplete?: boolean; newKey?: string }
  /** `shows` is the first that the service tells; "" for nothing to show. */
  | { kind: "works"; shows: string; newKey?: string }
  /** It may be right: the service didn't answer, or has nothing that a key alone can read. */
  | { kind: "untested"; reason: string; newKey?: string };

/** Asks a service for something of the owner's, before its key is kept. Without a key: whether it answers anybody. */
export async function tryKey(providerId: string, key: string, workspaceId: string): Promise<KeyTrial> {
  if (providerId === "jobber") return tryJobber(key);
  // Others have written its document: "GET /report" may mail one.
  if (isOwnAddon(providerId)) return { kind: "untested", reason: "trying it could already change something in the app. Ask for something from it in the chat: that shows whether it works." };
  const schema = listAddonSchemas().find(({ addon_id: id }) => id === providerId);
  const reading = schema?.endpointsJson.find(({ method, pathTemplate, responseSecretPaths = [] }) => method === "GET" && !/\{(?!account_sid)/.test(pathTemplate) && responseSecretPaths.length === 0);
  if (!schema || !reading) return { kind: "untested", reason: "" };
  const { ok, summary, data, isKeyRefused, isKeyIncomplete } = await executeAddonSchemaInMain(schema, { provider: providerId, action: reading.id, workspaceId, triedKey: key });
  if (ok) return { kind: "works", shows: describeAnswer(data) };
  if (isKeyIncomplete) return { kind: "refused", reason: summary, isIncomplete: true };
  return { kind: isKeyRefused ? "refused" : "untested", reason: summary };
}

async function tryJobber(key: string): Promise<KeyTrial> {
  const tried = key ? await getShellBridge()?.jobberTryKey?.({ key }).catch(() => undefined) : undefined;
  if (!tried) return { kind: "untested", reason: "" };
  const { isRefused, account, problem, key: newKey } = tried;
  return problem ? { kind: isRefused ? "refused" : "untested", reason: problem, newKey } : { kind: "works", shows: account, newKey };
}
