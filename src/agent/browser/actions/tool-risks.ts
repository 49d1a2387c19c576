interface ToolRisk {
  tools: readonly string[];
  /** How an owner asks for it: the first word, and near it one of the others. */
  requests: readonly string[];
  /** Closed to bots that the owner hasn't let out of their sandbox. */
  isPrivileged: boolean;
}

/** Tools that reach further than a page. */
const risks: readonly ToolRisk[] = [
  {
    tools: ["run_local_script", "run_command", "manage_qa_dev_server", "run_desktop_app_bridge", "desktop_interact"],
    requests: [
      "run script command build test tests server app program", "execute script command", "start server app program", "stop server app",
      "install package packages dependencies", "build app project site", "test app project code",
    ],
    isPrivileged: true,
  },
  {
    tools: [
      "write_code_file", "apply_surgical_edit", "run_vyra_coder_milestone", "create_coding_project", "git_clone_repo", "git_create_branch",
      "git_open_pull_request", "git_checkpoint", "git_rollback_checkpoint",
    ],
    requests: ["write", "edit", "fix", "change", "build", "create", "refactor", "implement", "add", "remove", "clone", "commit"].map(
      (word) => `${word} code file app page component feature bug error project repo repository function test style button form`,
    ),
    isPrivileged: true,
  },
  {
    tools: ["save_vault", "vault_set", "get_vault_secret", "vault_get", "login", "vault_auto_login", "inject_vault_secret_to_env"],
    requests: [
      "log in into", "login", "sign in into", "save key password secret token credentials", "store key password secret token credentials",
      "use password credentials", "password", "credentials", "vault", "key", "keys", "token", "secret",
    ],
    isPrivileged: true,
  },
  {
    // What they write directs every later turn.
    tools: ["program_custom_bot", "program_bot_autonomy"],
    requests: ["create", "make", "program", "build", "teach", "train", "update", "upgrade", "improve"].map((word) => `${word} bot assistant`),
    isPrivileged: false,
  },
  {
    tools: ["provision_business_phone_and_sms", "reconcile_timesheets_and_stage_payroll", "create_tcg_tradein_order"],
    requests: ["payroll", "pay", "buy", "order", "provision number phone", "timesheets"],
    isPrivileged: true,
  },
  {
    tools: [
      "execute_plugin_tool", "call_official_api", "mcp_call_tool", "jobber_full_account_backup", "ghl_sync_contacts_and_opportunities",
      "stripe_export_payout_reconciliation", "cloudflare_manage_dns_and_tunnel", "godaddy_sync_domain_records",
    ],
    requests: [
      "sync", "export", "backup", "back up", "import", "call api", "use plugin tool api", "update dns record records domain",
      "inspect", "analyze", "analyse",
    ],
    isPrivileged: false,
  },
];

const riskByTool = new Map(risks.flatMap((risk) => risk.tools.map((tool) => [tool, risk] as const)));

export function riskOf(tool: string): ToolRisk | undefined {
  return riskByTool.get(tool);
}
