/** Names that may also stand in an action's `type` or `command`. */
const toolVocabulary = new Set([
  "navigate", "click", "type", "scroll", "read_page", "search", "wait", "watch_video", "consult_web_ai",
  "surgical_api_review", "create_plan_artifact", "upsert_plan_artifact", "patch_plan_artifact",
  "undo_plan_update", "redo_plan_update", "merge_plan_artifacts", "finish_task", "ask_user", "press_key",
  "go_back", "switch_tab", "open_tab", "close_tab", "login", "save_vault", "get_vault_secret", "save_memory",
  "update_state_md", "set_task_checklist", "run_local_script", "apply_surgical_edit", "write_code_file",
  "create_coding_project", "run_vyra_coder_milestone", "read_code_range", "search_codebase",
  "list_project_files", "inspect_devtools", "open_headed_browser", "switch_to_headed", "open_real_chrome",
  "return_to_docked_browser", "restore_docked_browser", "open_bot_workspace_ui", "call_official_api",
  "direct_zerudoravoz", "coding_agent_direct_task", "ask_zerudoravoz_project", "send_bug_report",
  "mark_bug_verified", "start_app_tunnel", "list_projects", "open_project", "audit_git_diff_for_stubs",
  "git_checkpoint", "git_rollback_checkpoint", "git_clone_repo", "git_create_branch", "git_open_pull_request",
  "clip_web_research", "capture_browser_reference", "enqueue_architecture_decision",
  "inject_vault_secret_to_env", "cross_project_note", "compile_three_plans", "db_upsert_record",
  "db_query_records", "db_delete_record", "program_custom_bot", "program_bot_autonomy", "adjust_bot_traits",
  "provision_business_phone_and_sms", "route_inbound_call", "verify_company_inbox",
  "analyze_jobsite_photo_and_stage_quote", "reconcile_timesheets_and_stage_payroll",
  "check_workspace_webhooks", "run_desktop_app_bridge", "desktop_scan_window", "desktop_interact",
  "create_tcg_tradein_order", "audit_tcg_barcode_receiving", "trigger_obs_stream_action",
  "decode_vin_and_compare_parts", "control_microphone", "create_bot_voice", "use_webcam", "build_game_profile",
  "capture_game_screen", "manage_trade_sniper", "find_and_install_bot_face", "generate_3d_bot_face",
  "generate_bot_face", "remote_control_device", "switch_back_local_device", "activate_remote_bot",
  "push_install_device", "email_installer", "control_smart_tv", "throw_to_device", "send_watch_alert",
  "control_smart_device", "wake_on_lan", "scan_bluetooth_devices", "scan_or_write_nfc",
  "inspect_multiwan_trunk", "poll_wan_trunk_telemetry", "probe_link_mtu", "get_activity_log", "search_history",
  "search_cold_history", "jobber_full_account_backup", "ghl_sync_contacts_and_opportunities",
  "stripe_export_payout_reconciliation", "cloudflare_manage_dns_and_tunnel", "godaddy_sync_domain_records",
  "execute_plugin_tool", "xray_inspect_web", "xray_inspect_binary", "xray_compare_project_gap",
  "mcp_search_tools", "mcp_call_tool", "manage_qa_dev_server", "learn_website_autonomous",
  "harvest_structured_web_data",
]);

/** Tools that run as well, but only when an action names them in `tool`, `action` or `name`. */
const furtherTools = new Set([
  "select", "harvest_table", "headless_browse", "run_command", "vault_set", "vault_get", "vault_auto_login",
  "ask_zerudoravoz", "read_project_plan", "read_project_file", "generate_qa_test_plan", "record_qa_test_result",
  "finalize_qa_execution_report",
]);

export function isVocabularyTool(name: string): boolean {
  return toolVocabulary.has(name.trim().toLowerCase());
}

export function isKnownTool(name: string): boolean {
  return isVocabularyTool(name) || furtherTools.has(name.trim().toLowerCase());
}

/** Every tool that can be named at all. */
export const knownTools: readonly string[] = [...toolVocabulary, ...furtherTools];
