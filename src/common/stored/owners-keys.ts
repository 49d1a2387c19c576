/**
 * What the page keeps under these keys, or below them, is the same in all the owner's browsers. Each holds a record, or a list of
 * texts that only grows.
 */
export const ownersKeys: readonly string[] = [
  "vyra_bot_settings_v1",
  "daravor_project_hub_v1",
  "daravor_director_records_v1",
  "daravor_director_server_defaults_v1",
  "daravor_bridge_plan_state_v1",
  "daravor_qa_bounce_strikes_v1",
  "daravor_bridge_handled_fix_ids_v1",
  "daravor_remote_bridge_v1",
  "daravor_heard_program_messages_v1",
  "daravor_fleet_commands_done_v1",
  "daravor_mission_v1",
  "daravor_app_folders_v1",
  "daravor_dismissed_findings_v1",
  "daravor_spend_of_browsers_v1",
  "daravor_provider_spend_of_browsers_v1",
  "daravor_active_tasks_v1",
  "daravor_website_chat_v1",
  "daravor_receptionists_v1",
  "daravor_callers_v1",
  "daravor_sms_optout_ledger_v1",
  "daravor_telephony_compliance_waiver_v1",
  "daravor_tcg_buy_orders_v1",
  "daravor_buyer_stacks_v1",
  "daravor_own_voices_v1",
  "daravor_face_voice_map_v1",
  "daravor_deleted_faces_v1",
  "daravor_portrait_addresses_v1",
  "daravor_platform_personas_v1",
  "daravor_chat_list_changes_v1",
  "daravor_agent_memories_v1",
  "vyra_domain_playbook_rules_v1",
  "daravor_living_checklist_v1",
  "daravor_learned_forgotten_v1",
  // The docked pages, and who is signed in there, are the host's.
  "daravor_account_partitions_v1",
  "daravor_account_sites_v1",
  "daravor_signed_in_sites_v1",
  "daravor_workspace_universal_connections_v1",
  "daravor_workspace_app_scopes_v1",
  "daravor_service_events_v1",
  "daravor_own_connectors_v1",
  "daravor_own_addons_v1",
];

export function isOwnersKey(key: string): boolean {
  return ownersKeys.some((owners) => key === owners || key.startsWith(`${owners}/`));
}
