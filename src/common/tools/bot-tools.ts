import type { ToolGroup } from "./tool-facts.ts";

const noDatabase = { waitsFor: "bots have no database of their own so far" } as const;
const noLooks = { waitsFor: "the studio can't give bots a face, a voice or traits so far" } as const;
const noGames = { waitsFor: "game companions aren't part of the studio so far" } as const;

/** What a tool writes into a bot directs every later turn of it. */
export const botToolFacts = {
  program_custom_bot: {
    effect: "changes", reach: "bots", needs: [["name", "botName", "title", "target"]], example: { name: "Invoice clerk", systemPrompt: "You check invoices." },
    guide: "makes a bot of the owner's, or teaches it more",
  },
  program_bot_autonomy: {
    effect: "changes", reach: "bots", needs: [["checklist", "autonomousChecklist", "stateMarkdown", "criticRules"]], example: { botId: "active", checklist: ["Read the inbox", "Sort it"] },
    guide: 'gives a bot its "checklist", its lasting notes ("stateMarkdown") or the rules by which it checks its work ("criticRules")',
  },
  adjust_bot_traits: { effect: "changes", reach: "bots", ...noLooks },
  create_bot_voice: { effect: "changes", reach: "bots", isLong: true, ...noLooks },
  find_and_install_bot_face: { effect: "changes", reach: "bots", isLong: true, ...noLooks },
  generate_3d_bot_face: { effect: "changes", reach: "bots", isLong: true, ...noLooks },
  generate_bot_face: { effect: "changes", reach: "bots", isLong: true, ...noLooks },
  open_bot_workspace_ui: { effect: "changes", reach: null, waitsFor: "bots have no workspace apps so far" },
  db_query_records: { effect: "reads", reach: "records", ...noDatabase },
  db_upsert_record: { effect: "changes", reach: "records", ...noDatabase },
  db_delete_record: { effect: "changes", reach: "records", ...noDatabase },
  build_game_profile: { effect: "changes", reach: "bots", ...noGames },
  capture_game_screen: { effect: "changes", reach: "camera", ...noGames },
  manage_trade_sniper: { effect: "changes", reach: "money", ...noGames },
} as const satisfies ToolGroup;
