import { actionText } from "#conversation/protocol/agent-action.ts";
import { projectHub } from "#projects/hub/project-hub.ts";
import { vaultHandleIn } from "../browser/vault/vault-handle.ts";
import type { ExtendedTool } from "./extended-tools.ts";

/** Brings a saved key into the project's environment file. Only the host sees it. */
export const injectVaultSecretToEnv: ExtendedTool = async (action, { getShellBridge, logActivity, signal }) => {
  const inject = getShellBridge()?.vaultInjectSecretToEnv;
  if (!inject) return "⚠️ The project's files can only be reached in Vyra Bot Desktop. Nothing was done.";
  const projectPath = projectHub.getActiveProject()?.path;
  if (!projectPath) return '⚠️ No project is open. Open one with "open_project".';
  const vaultQuery = vaultHandleIn(action) || actionText(action, "siteName", "query").trim();
  const envKey = actionText(action, "envKey", "name", "key").trim();
  if (!vaultQuery || !envKey) return '⚠️ inject_vault_secret_to_env needs the "vaultHandle" of a saved key and the "envKey", the name of the variable.';
  signal.throwIfAborted();
  const reply = await inject({ projectPath, vaultQuery, envKey });
  if (!reply.ok) return `❌ The key was not written: ${reply.error}`;
  logActivity(action.tool, `Wrote ${envKey} into ${reply.envFile} from the vault`);
  return `✅ ${envKey} stands in ${reply.envFile} now. Programs that run already have to be started again to read it.`;
};
