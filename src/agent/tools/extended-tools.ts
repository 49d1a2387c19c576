import type { AgentAction } from "#conversation/protocol/agent-action.ts";
import type { ExtendedToolContext } from "../browser/actions/extended-tool-context.ts";
import { laterTools } from "./later-tools.ts";

export type ExtendedTool = (action: AgentAction, context: ExtendedToolContext) => Promise<string>;

const bots = () => import("./bot-tools.ts");
const code = () => import("./code-tools.ts");
const network = () => import("./network-tools.ts");
const projects = () => import("./project-tools.ts");
const task = () => import("./task-tools.ts");

const tools: ReadonlyMap<string, ExtendedTool> = new Map(Object.entries({
  ...laterTools,

  ask_user: from(task, "askUser"),
  set_task_checklist: from(task, "setTaskChecklist"),
  update_state_md: from(task, "updateStateMd"),
  search_history: from(task, "searchHistory"),
  finish_task: from(() => import("./finish-task.ts"), "finishTask"),
  use_webcam: from(() => import("./page-tools.ts"), "useWebcam"),

  run_local_script: from(() => import("./run-local-script.ts"), "runLocalScript"),
  run_command: from(() => import("./run-local-script.ts"), "runLocalScript"),
  manage_qa_dev_server: from(() => import("./qa-dev-server-tool.ts"), "manageQaDevServer"),
  inspect_multiwan_trunk: from(network, "inspectMultiwanTrunk"),
  poll_wan_trunk_telemetry: from(network, "inspectMultiwanTrunk"),
  probe_link_mtu: from(network, "probeLinkMtu"),

  list_projects: from(projects, "listProjects"),
  open_project: from(projects, "openProject"),
  create_coding_project: from(projects, "createCodingProject"),
  cross_project_note: from(projects, "crossProjectNote"),

  list_project_files: from(code, "listProjectFiles"),
  read_project_file: from(code, "readProjectFile"),
  read_code_range: from(code, "readCodeRange"),
  write_code_file: from(code, "writeCodeFile"),
  apply_surgical_edit: from(code, "applySurgicalEdit"),
  audit_git_diff_for_stubs: from(code, "auditGitDiff"),
  inject_vault_secret_to_env: from(() => import("./inject-vault-secret.ts"), "injectVaultSecretToEnv"),

  program_custom_bot: from(bots, "programCustomBot"),
  program_bot_autonomy: from(bots, "programBotAutonomy"),
}));

/** Every tool beyond the browser. Null for a name that none has. */
export async function runExtendedAgentTool(action: AgentAction, context: ExtendedToolContext): Promise<string | null> {
  return (await tools.get(action.tool)?.(action, context)) ?? null;
}

/** A tool whose file is loaded with its first use: together they would make the studio's first script much longer. */
function from<Name extends string>(load: () => Promise<Record<Name, ExtendedTool>>, name: Name): ExtendedTool {
  return async (action, context) => {
    const loaded = await load();
    context.signal.throwIfAborted();
    return loaded[name](action, context);
  };
}
