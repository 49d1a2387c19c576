import type { ExtendedTool } from "./extended-tools.ts";

/** What each of these tools waits for, and what can be done meanwhile. */
const waiting: readonly { tools: readonly string[]; reason: string; instead?: string }[] = [
  {
    tools: [
      "create_plan_artifact", "upsert_plan_artifact", "patch_plan_artifact", "undo_plan_update", "redo_plan_update",
      "merge_plan_artifacts", "compile_three_plans",
    ],
    reason: "the studio keeps no plans so far",
    instead: "Write the plan in your reply, as plain text.",
  },
  { tools: ["surgical_api_review"], reason: "reviews by a second model aren't part of the studio so far" },
  { tools: ["consult_web_ai"], reason: "the studio can't ask other AI chats so far", instead: "Answer from what you know, or search the web." },
  {
    tools: ["git_checkpoint", "git_rollback_checkpoint", "git_clone_repo", "git_create_branch", "git_open_pull_request"],
    reason: "the studio has no git tools of its own so far",
    instead: 'Run git itself with "run_local_script".',
  },
  {
    tools: ["search_codebase"],
    reason: "the studio has no index of the code so far",
    instead: 'Use "list_project_files" with a "query", or search with "run_local_script".',
  },
  {
    tools: ["run_vyra_coder_milestone"],
    reason: "the local coder isn't part of the studio so far",
    instead: 'Use "apply_surgical_edit" and "write_code_file".',
  },
  {
    tools: [
      "direct_zerudoravoz", "coding_agent_direct_task", "ask_zerudoravoz", "ask_zerudoravoz_project", "read_project_plan",
      "send_bug_report", "mark_bug_verified", "start_app_tunnel",
    ],
    reason: "the bridge to outside coding programs isn't part of the studio so far",
    instead: 'The project\'s own plans open with "read_project_file".',
  },
  {
    tools: ["generate_qa_test_plan", "record_qa_test_result", "finalize_qa_execution_report"],
    reason: "the studio keeps no test reports so far",
    instead: "Tell the results in your reply.",
  },
  {
    tools: ["clip_web_research", "capture_browser_reference", "enqueue_architecture_decision"],
    reason: "projects keep no clippings, references or decisions in the studio so far",
    instead: 'Write what matters into the project\'s NOTES.md.',
  },
  { tools: ["db_upsert_record", "db_query_records", "db_delete_record"], reason: "bots have no database of their own so far" },
  { tools: ["open_bot_workspace_ui"], reason: "bots have no workspace apps so far" },
  {
    tools: ["adjust_bot_traits", "create_bot_voice", "find_and_install_bot_face", "generate_3d_bot_face", "generate_bot_face"],
    reason: "the studio can't give bots a face, a voice or traits so far",
  },
  {
    tools: ["provision_business_phone_and_sms", "route_inbound_call", "verify_company_inbox"],
    reason: "telephony isn't part of the studio so far",
  },
  { tools: ["analyze_jobsite_photo_and_stage_quote"], reason: "quotes from photos aren't part of the studio so far" },
  { tools: ["reconcile_timesheets_and_stage_payroll"], reason: "payroll isn't part of the studio so far" },
  {
    tools: [
      "call_official_api", "check_workspace_webhooks", "execute_plugin_tool", "jobber_full_account_backup",
      "ghl_sync_contacts_and_opportunities", "stripe_export_payout_reconciliation", "cloudflare_manage_dns_and_tunnel",
      "godaddy_sync_domain_records",
    ],
    reason: "connectors to other services aren't part of the studio so far",
    instead: "Work on the service's website in the browser.",
  },
  {
    tools: ["run_desktop_app_bridge", "desktop_scan_window", "desktop_interact"],
    reason: "the studio can't work in other desktop programs so far",
  },
  { tools: ["create_tcg_tradein_order", "audit_tcg_barcode_receiving"], reason: "the trade desk isn't part of the studio so far" },
  { tools: ["trigger_obs_stream_action"], reason: "stream control isn't part of the studio so far" },
  { tools: ["decode_vin_and_compare_parts"], reason: "vehicle data isn't part of the studio so far" },
  { tools: ["control_microphone"], reason: "the microphone is the owner's to switch" },
  {
    tools: ["build_game_profile", "capture_game_screen", "manage_trade_sniper"],
    reason: "game companions aren't part of the studio so far",
  },
  {
    tools: ["remote_control_device", "switch_back_local_device", "activate_remote_bot", "push_install_device", "email_installer"],
    reason: "other devices can't be connected to the studio so far",
  },
  {
    tools: [
      "control_smart_tv", "throw_to_device", "send_watch_alert", "control_smart_device", "wake_on_lan", "scan_bluetooth_devices",
      "scan_or_write_nfc",
    ],
    reason: "home devices can't be connected to the studio so far",
  },
  {
    tools: ["xray_inspect_web", "xray_inspect_binary", "xray_compare_project_gap", "mcp_search_tools", "mcp_call_tool"],
    reason: "inspecting other software isn't part of the studio so far",
  },
  { tools: ["learn_website_autonomous"], reason: "the studio can't turn what you did on a website into a skill so far" },
];

/** Tools whose service isn't there yet. They say so, and never that anything was done. */
export const laterTools: Readonly<Record<string, ExtendedTool>> = Object.fromEntries(
  waiting.flatMap(({ tools, reason, instead }) => tools.map((tool) => [tool, answerThat(reason, instead)])),
);

function answerThat(reason: string, instead = ""): ExtendedTool {
  return async ({ tool }, { logActivity }) => {
    logActivity(tool, `Not available yet: ${reason}`, { status: "failed" });
    return `⚠️ ${tool} isn't available yet: ${reason}. Nothing was done. ${instead}`.trim();
  };
}
