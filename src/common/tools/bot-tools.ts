/*
 * Describes the tools for bots, their records and their games as plain data, which all-tools.ts
 * joins with the other groups. A key is the name a tool is called by, and "otherNames" lists
 * further names under the field they stand for. Each list within "needs" holds alternatives: the
 * example of db_upsert_record gives "record" and no "records". Entries without a "guide", such as
 * generate_3d_bot_face, can be looked up but aren't among the offered tools. The closing
 * "satisfies" checks the shape and still keeps the literal types. The guides of the app and of the
 * db tools speak of the same records, so they have to change together.
 */
import type { ToolGroup } from "./tool-facts.ts";

/**
 * Spread into "otherNames" of the three db tools, so a name added here holds for finding, keeping
 * and deleting alike. Each tool adds its own fields behind it: db_query_records ends up with
 * collection, search, filter and sortBy. A tool that listed "collection" again behind the spread
 * would replace this list, not extend it. The lists count per tool, which is why "category" can
 * mean the collection here and "stylePreset" in generate_bot_face.
 */
const namesOfCollection = { collection: ["collectionName", "table", "category"] } as const;
/**
 * Shared by capture_game_screen and manage_trade_sniper, which differ only in their "reach",
 * camera and money; the wording therefore has to fit both. It stands last in each entry, so its
 * two fields would win over equal ones written before it. Neither entry has a "guide", which keeps
 * both out of offeredTools, while factsOfTool still finds them with these texts. A "guide" added
 * here would offer both tools to the model at once.
 */
const ownersGame = {
  waitsFor: "only the owner lets a bot into his game", instead: 'He does that in the Bot Market, under "Gaming", where he can also write into the game\'s chat.',
} as const;

/** What a tool writes into a bot directs every later turn of it. */
export const botToolFacts = {
  program_custom_bot: {
    effect: "changes", reach: "bots", needs: [["name", "botName", "title", "target"]], example: { name: "Invoice clerk", systemPrompt: "You check invoices." },
    guide: 'makes a bot of the owner\'s, teaches it more ("replaces": the sentence that no longer holds), or gives the one of "botId" this name: "active" is yourself',
  },
  program_bot_autonomy: {
    effect: "changes", reach: "bots", needs: [["checklist", "autonomousChecklist", "stateMarkdown", "criticRules"]], example: { botId: "active", checklist: ["Read the inbox", "Sort it"] },
    inShort: "gives a bot a checklist, lasting notes, or rules to check its work by",
    guide: 'gives a bot a "checklist", lasting notes ("stateMarkdown") or rules to check its work by ("criticRules")',
  },
  adjust_bot_traits: {
    effect: "changes", reach: "voices", otherNames: { defaultMood: ["mood"] },
    needs: [["flirtiness", "sass", "energy", "empathy", "humor", "defaultMood", "femininity", "masculinity", "speed", "pitch", "breathinessLevel", "accent", "accentIntensity", "speechImpediments", "impedimentIntensity"]],
    example: { sass: 30, humor: 80, defaultMood: "calm", accent: "irish_lilt", speechImpediments: ["stutter"] },
    inShort: "changes how a bot comes across and speaks",
    guide: 'changes how a bot comes across and speaks; also "flirtiness", "energy", "empathy", "femininity", "masculinity", from 0 to 100, and "speed" and "pitch", where 50 is usual. Without "botId", the bot of this chat',
  },
  create_bot_voice: {
    effect: "changes", reach: "voices", needs: [["description", "geminiVoiceName", "kokoroVoiceId", "elevenlabsVoiceId", "engine"]],
    otherNames: { description: ["prompt", "text"] }, example: { description: "A calm old teacher from Scotland" },
    inShort: "gives a bot a voice of its own",
    guide: 'gives a bot another voice, also with "speed", "pitch" and "accent"; "geminiVoiceName" names one that you know, such as "Kore"',
  },
  find_and_install_bot_face: {
    effect: "changes", reach: "bots", isLong: true, otherNames: { prompt: ["description", "text"] }, example: { prompt: "An old captain" },
    guide: "gives a bot a face that fits: one of the owner's, else a new one",
  },
  generate_bot_face: {
    effect: "changes", reach: "bots", isLong: true, otherNames: { prompt: ["description", "text"], stylePreset: ["style", "category"] },
    example: { prompt: "An old captain", stylePreset: "cute_2d" },
    guide: 'draws a bot a new face; "stylePreset" is realistic_3d, anime_3d, cartoon_3d or cute_2d',
  },
  generate_3d_bot_face: { sameAs: "generate_bot_face" },
  open_bot_workspace_ui: {
    effect: "changes", reach: null,
    otherNames: { customHtmlBody: ["html", "htmlBody", "htmlContent", "content", "body"], customTitle: ["title"], stateJson: ["state"] },
    example: { customTitle: "Price list", customHtmlBody: "<table id=list class=table></table><script>…</script>" },
    guide: "shows the owner an app of yours that he works in: a list, table, form or calculator; \"customTitle\" alone brings one back. It has no network and no links. It keeps its data in "
      + "daraVorDb, which db_query_records reads: .listRecords(\"prices\") gives [{id, …}], .upsertRecord(\"prices\", {…}) adds one and gives it its id, with {id, …} it changes that one, .deleteRecord(\"prices\", id), .onChange(draw) after each change. "
      + "sendToBot(\"…\") asks you for something. It is dark; its classes are card, table, input, btn, btn-primary and grid-2",
  },
  db_query_records: {
    effect: "reads", reach: null, otherNames: { ...namesOfCollection, search: ["query", "text"], filter: ["where"], sortBy: ["orderBy"] },
    example: { collection: "prices", search: "oolong", sortBy: "price ASC" },
    guide: 'finds records that you, your app or the owner keep, without "collection" among all; "filter" takes fields with their values',
  },
  db_upsert_record: {
    effect: "changes", reach: "records", otherNames: { ...namesOfCollection, record: ["data", "row"], records: ["rows", "items"] },
    needs: [["record", "records"]], example: { collection: "prices", record: { id: "oolong", price: 9 } },
    guide: 'keeps a record, or several as "records". With the "id" of a known one it changes only the fields given; "shared":true lets the other bots have it',
  },
  db_delete_record: {
    effect: "changes", reach: "records", otherNames: { ...namesOfCollection, recordId: ["id"] }, needs: [["recordId"]],
    example: { collection: "prices", recordId: "oolong" }, guide: "deletes such a record",
  },
  build_game_profile: {
    effect: "changes", reach: "bots", worksOn: "game", otherNames: { gameTitle: ["title", "game", "name"] }, needs: [["gameTitle"]],
    example: { gameTitle: "Diablo IV", characterBuildName: "Lightning sorcerer", damageFormulaRules: "…" },
    inShort: "keeps what helps the owner in a game he plays",
    guide: 'keeps what helps the owner in a game he plays; also "tooltipOcrRules", what to read from its items, and "bossTimers": '
      + '[{"bossName", "attackName", "cooldownSec", "calloutText"}]',
  },
  capture_game_screen: { effect: "changes", reach: "camera", ...ownersGame },
  manage_trade_sniper: { effect: "changes", reach: "money", ...ownersGame },
} as const satisfies ToolGroup;
