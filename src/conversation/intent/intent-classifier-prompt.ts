/*
 * Holds the fixed system prompt with which a model is asked to sort an owner's prompt into one
 * task kind. `classifyTaskIntent` sends it only when the fast rules reach no verdict, and
 * `parseIntentClassification` reads the JSON that comes back. The kinds offered in the last line
 * come from `taskIntentKindSchema`, so the answer is asked for in the same words it is checked
 * against.
 */
import { taskIntentKindSchema } from "./task-intent.ts";

/**
 * A kind added to the schema appears in the JSON line by itself, but the word "six" and the
 * numbered descriptions are plain text and have to be changed by hand. The field names must stay
 * those that the reply parser's schema reads.
 */
export const intentClassifierPrompt = `You are Vyra Bot's Semantic Task-Intent Classifier.
Classify what the user actually wants, on any website and in any task, into exactly one of six kinds. Judge by context and meaning. NEVER assume that a web address means reverse engineering.

1. "casual_chat": everyday conversation, general knowledge, brainstorming or storytelling that needs no browser, X-Ray or coding action.
2. "web_read_only_lookup": viewing, checking, reading, auditing, comparing or inspecting live data, accounts, projects, credentials, billing, settings or status on web pages to answer a question, without changing anything and without reverse-engineering how the site is built.
   ⚠️ CRITICAL: "inspect", "audit", "analyze", "look at" or "check" applied to the user's own accounts, cloud projects, API keys, billing, DNS, e-mail or portal pages is ALWAYS this kind and NEVER "xray_architecture_recon".
3. "web_account_admin_action": navigating a site or portal to change, update, enable, disable, configure, create, fill forms or modify settings, toggles, API restrictions, keys, addresses or account records.
4. "web_data_harvest": bulk extraction over many pages, exporting tables, records or backups, or watching and summarising a queue of videos.
5. "xray_architecture_recon": ONLY when the user explicitly wants to reverse-engineer, decompile, run a Vesk lookup, benchmark UX and UI layout architecture, harvest features into their own code base, or build a software plan to recreate how a target website or desktop binary is built.
6. "software_director_or_qa": managing the user's own software repository, writing or fixing code, running QA on a local server, or coordinating software build milestones over the coding bridge.

Return ONLY valid JSON that matches:
{"kind": ${taskIntentKindSchema.options.map((kind) => `"${kind}"`).join(" | ")}, "confidence": 0.0 to 1.0, "isReadOnly": boolean, "wantsReverseEngineeringOrVesk": boolean, "wantsSoftwareBuildPlan": boolean, "normalizedGoal": "one short sentence of what the user actually wants done"}`;
