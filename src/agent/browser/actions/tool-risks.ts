/**
 * Groups tools by the kind of harm they can do and gives each group the phrases by which an owner
 * asks for it, along with whether sandboxed bots are kept out. The phrases are patterns, nearly
 * all built from a list of verbs and a list of objects. A map made once at load leads from a
 * tool's name to its group, so all tools of a group share the same patterns and the same flag.
 */
interface ToolRisk {
  /**
   * Names must match exactly, and each belongs in one group only: the map built from these lists
   * keeps the last group that names a tool.
   */
  tools: readonly string[];
  /** How an owner asks for it: a verb with its object. */
  requests: readonly RegExp[];
  /** Closed to bots that the owner hasn't let out of their sandbox. */
  isPrivileged: boolean;
}

/** "Write to Ana about the code" asks for no code. */
const between = "(?: +(?!(?:about|at|by|for|from|in|into|on|to|with)(?!\\w))[\\p{L}\\p{N}_'’#/.`-]+){0,5}?";

/**
 * Builds a pattern for a verb at the very start, up to five words between, then an object. "write
 * a short function" matches: "a" and "short" lie between. "write to Ana about the code" doesn't,
 * because "to" may not stand between. Both arguments are pieces of a pattern, so alternatives and
 * optional parts work in them, and special characters need escaping.
 */
function request(verbs: string, objects: string): RegExp {
  // There is no flag to ignore case, so the text has to come in lower case. The end of the object
  // is tested, with an optional plural "s": "code" and "codes" match, "codec" doesn't. A backtick
  // may stand before the object, as in "run `npm".
  return new RegExp(`^(?:${verbs})${between} +\`?(?:${objects})s?(?![\\p{L}\\p{N}_])`, "u");
}

/** Tools that reach further than a page. */
const risks: readonly ToolRisk[] = [
  {
    tools: ["run_local_script", "run_command", "manage_qa_dev_server", "run_desktop_app_bridge", "desktop_interact"],
    requests: [
      request("run|execute|start|restart|stop|launch", "scripts?|commands?|build|tests?|(?:dev )?server|app|program|npm|npx|pnpm|yarn|git|node|python"),
      request("install", "packages?|dependency|dependencies|app|program|tool"),
      request("build|test|compile", "app|project|site|website|program|code"),
    ],
    isPrivileged: true,
  },
  {
    tools: [
      "write_code_file", "apply_surgical_edit", "run_vyra_coder_milestone", "create_coding_project", "git_clone_repo", "git_create_branch",
      "git_open_pull_request", "git_checkpoint", "git_rollback_checkpoint", "direct_zerudoravoz", "coding_agent_direct_task",
    ],
    requests: [
      request(
        "write|edit|fix|change|build|create|make|refactor|implement|add|remove|rename|clone|commit|open|roll back",
        "code|file|app|page|component|feature|bug|error|project|repo|repository|function|test|style|button|form|script|site|website|branch|"
          + "pull request|checkpoint|change",
      ),
    ],
    isPrivileged: true,
  },
  {
    tools: ["save_vault", "vault_set", "get_vault_secret", "vault_get", "login", "vault_auto_login", "inject_vault_secret_to_env"],
    requests: [
      /^(?:log|sign)(?: (?:me|us))? ?in(?!\w)/,
      request("save|store|use|enter|fill in|type|get|copy|add|update|change|rotate", "passwords?|credential|login|(?:api )?key|secret|token"),
    ],
    isPrivileged: true,
  },
  {
    // What they write directs every later turn.
    tools: ["program_custom_bot", "program_bot_autonomy"],
    requests: [request("create|make|program|build|teach|train|update|upgrade|improve", "bot|assistant")],
    isPrivileged: false,
  },
  {
    tools: ["use_webcam"],
    requests: [request("use|open|start|turn on|switch on|look through|take|snap|check", "(?:web)?cam|camera|photo|picture|selfie|snapshot")],
    isPrivileged: false,
  },
  {
    tools: ["provision_business_phone_and_sms", "reconcile_timesheets_and_stage_payroll", "create_tcg_tradein_order"],
    requests: [
      request("pay|settle|transfer", "invoice|bill|rent|wage|salary|salaries|fee|supplier|employee|staff|team|money"),
      request("run|prepare|reconcile|do|stage", "payroll|timesheet|hours"),
      request("buy|order|get|provision|create|place", "(?:phone )?number|phone|cards?|order|trade-?in"),
    ],
    isPrivileged: true,
  },
  {
    tools: [
      "execute_plugin_tool", "call_official_api", "mcp_call_tool", "jobber_full_account_backup", "ghl_sync_contacts_and_opportunities",
      "stripe_export_payout_reconciliation", "cloudflare_manage_dns_and_tunnel", "godaddy_sync_domain_records",
    ],
    requests: [
      request("sync|synchroni[sz]e|export|import|back ?up", "[\\p{L}\\p{N}]{3,}"),
      request("call|use|run", "api|plugin|tool"),
      request("add|update|change|point|set up", "dns|record|domain|tunnel"),
      request("inspect|analy[sz]e|decompile", "app|binary|program|executable|apk"),
    ],
    isPrivileged: false,
  },
];

/**
 * Each group is spread into pairs of name and group; the pairs hold the group itself, not a copy.
 */
const riskByTool = new Map(risks.flatMap((risk) => risk.tools.map((tool) => [tool, risk] as const)));

/**
 * Undefined means that no group lists the tool, so a new tool has no risk here until its name is
 * added above.
 */
export function riskOf(tool: string): ToolRisk | undefined {
  return riskByTool.get(tool);
}
