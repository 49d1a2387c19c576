import { wishPattern } from "#common/guards/owner/owners-speech.ts";
import { phrasePattern } from "#common/text/phrase-pattern.ts";
import { voiceDeliveryModes } from "../catalogue/delivery-modes.ts";
import type { VoiceModeId } from "../voice-types.ts";

export interface VoiceModeWish {
  mode: VoiceModeId | null;
  revertToDefault?: true;
  /** All steps of a walkthrough, without a pause. */
  continuousSteps?: boolean;
}

const fewWords = "(?:[\\w-]+\\s+){0,3}";
const forOthers = "(?:brand|cover|customer|facebook|insta(?:gram)?|news|success|user|(?:web)?site|whatsapp)";
/** "storry", but not a "user story", or one for a website */
const story = `(?<!\\b${forOthers}\\s)sto(?:r+)(?:y|ies)(?!\\s(?:for|on)\\s(?:(?:my|our|the)\\s)?${forOthers})`;

const ordering =
  "a|activate|act|again|alright|and|answer|as|be|become|bot|can|change|come|could|enable|get|go|great|hey|i|i'd|in|into|let's|like|my|now|okay|ok|on|please|put|return|set|should"
  + "|speak|start|switch|talk|thanks|the|then|to|turn|use|voice|vyra|want|we|would|you|your";
/** Begins what is said to the studio itself: "Switch back to normal", but not "Is the server back to normal?" */
const ofStudio = `(?=\\w)(?<=(?:^|[.,;:!?\\n])(?:\\s*(?:${ordering})(?!\\w)){0,8}\\s*)`;
const endsOrder = "(?=\\s*(?:$|[.,;!?\\n])|\\s+(?:again|and|mode|now|please|speech|voice)(?!\\w))";
/** "Add a reading mode to the app" is about another program. */
const ofApp = "(?![^.!?\\n]{0,80}\\b(?:app|button|editor|extension|machine|page|plugin|printer|server|settings?|shop|site|toggle|website)\\b)";
const mode = (names: string) => `(?<!\\b(?:an?|github) )(?:${names}) ?mode${ofApp}`;
/** "Read the whole file, then fix it" asks for the work. */
const aloneWanted = "(?![^.!?\\n]{0,80}\\b(?:and|before|first|then)\\b)";
const stepByStep = "step(?: |-)by(?: |-)step";
/** "Write an installation guide for the plugin": that is for others to read. */
const manual = `(?:instructional manual|${stepByStep} (?:guide|instructions|manual|tutorial)|how-to manual|repair guide|installation guide|troubleshooting steps|owner's manual|service manual)`
  + "(?<!\\b(?:add|create|draft|make|publish|translate|write)\\b[^.!?\\n]{0,60})";
/** "Carry out the plan step by step" asks for the work. */
const toldInSteps = `(?:${ofStudio}|(?<=\\b(?:explain|give (?:me|us)|how|instructions?|show|teach|tell|what)\\b[^.!?\\n]{0,80}))${stepByStep}`;
/** As the owner calls the mode that he has had enough of, but not "Disable Copilot in Word". */
const modeToLeave =
  `(?:whispering|(?:(?:project )?director|co(?:-| )?pilot|brainstorming|(?:alerts?|blockers?|heads(?:-| )?up) only)${endsOrder}`
  + `|(?:alerts?|brainstorm|briefing|late night|navigator|podcast|quiet|reading|story|whisper) ?mode(?! on(?!\\w)))${ofApp}`;
/** Not "I read it out" */
const read = "(?<!\\b(?:had|has|have|he|i|me|she|they|we|who) )read";
const aloud = "(?:aloud|out loud|to (?:me|us)|verbatim|word for word)";

/** In the order in which they are looked for. */
const wishes: readonly (readonly [VoiceModeWish["mode"], words: RegExp])[] = [
  ["concise", phrasePattern(
    `${ofStudio}back to (?:normal|default|summary)${endsOrder}`, "default voice mode", "short summary mode", `just summarize${endsOrder}`, "stop reading aloud",
    `(?:disable|end|exit|leave|no more|quit|stop|(?:switch|turn) off) (?:being )?(?:my |the )?${modeToLeave}`,
    "(?:don't (?:have|need) to|no need to) whisper", `${ofStudio}(?:speak|talk|talking)(?: to me)? (?:again|normally)${endsOrder}`,
  )],
  ["instructional", wishPattern(
    manual, toldInSteps, "read (?:the )?instructions", "(?:guide|talk|walk) me through(?! the plan\\b)", "read this recipe", "follow the manual",
  )],
  ["storyteller", wishPattern(
    `tell (?:me|us) (?:(?:an?|another|some) )?${fewWords}${story}`, `tell an? ${fewWords}${story}`, `write (?:me )?(?:an? )?${fewWords}${story}`,
    `make up a ${fewWords}${story}`, `read (?:me )?a ${fewWords}${story}`, "short story", mode("story"), "storyteller", "storytelling", "story ?time",
    "narrate a", "bedtime story", "fairy ?tale", "fable", "once upon a time", "tell me an epic", "spin a yarn",
  )],
  ["verbatim_reader", wishPattern(
    "read this to me", `read this (?:book|chapter|article|pdf|document|page)${aloneWanted}`, `read ${aloud}`, `${read} (?:me|out) (?:her|his|it|my|that|the|their|them|this)`, `${read} (?:it|that|them|this) out`,
    `${read} (?:(?!and )\\S+ ){1,6}?${aloud}`,
    mode("reading"),
    `read the (?:whole|entire)(?! (?:code|codebase|repo|repository)\\b)${aloneWanted}`,
  )],
  ["whisper_companion", wishPattern(
    // The program of that name hears, and doesn't speak.
    "(?<!\\b(?:the|use|using|install|with|via|openai|run|load|download) )whisper(?=\\W*$|[.,;:!?] | (?:again|and|from now|it|now|please|that|this|to (?:me|us)|until|while)(?!\\w))",
    "(?:talk|speak) (?:more )?(?:quiet|soft)(?:er|ly)", mode("quiet|late night|whisper"), "soft voice", "in a whisper",
  )],
  ["tactical_brief", wishPattern(
    "tactical brief", "executive briefing", "brief me on", "catch me up", "while i'm driving", "hands-free briefing", "(?:morning|daily|audio) briefing",
    mode("briefing"),
  )],
  ["podcast_host", wishPattern(
    "explain in detail", "deep dive", "teach me about", "break this down in detail", "full breakdown", "like a podcast", "give me a thorough explanation",
    mode("podcast"),
  )],
  ["concise", phrasePattern("normal voice", `${ofStudio}(?:normal|standard) mode`)],
  ["project_director", wishPattern(
    `${ofStudio}project director`, "pure director", "director mode", "director voice", "send zerudoravoz a build directive", "direct zerudoravoz",
  )],
  ["copilot_silent", wishPattern(
    "heads(?:-| )?up only", "silent co(?:-| )?pilot", "copilot silent", "blockers? only",
    "only speak (?:if|when) (?:\\S+ ){0,3}(?:blocked|stuck|needed|approval)", "alerts? only mode",
  )],
  ["navigator_live", wishPattern("live co(?:-| )?pilot", "navigator live", "navigator mode", mode("co(?:-| )?pilot"), "call out landmarks")],
  ["architect_review", wishPattern("walk me through the plan", `${ofStudio}architect review${endsOrder}`, "plan walkthrough", "review the plan out loud")],
  ["brainstorm", wishPattern(
    "let's brainstorm", "brainstorm with me", "riff with me", "jam with me", "bounce ideas", "let's ideate", mode("brainstorm"),
  )],
];
const wantsAllSteps = phrasePattern("read all", "all (?:the )?steps", "continuously", "without pausing", "don't pause", "do not pause");

/** How the owner wants to hear the reply, by his own words. */
export function detectVoiceModeFromPrompt(prompt: string): VoiceModeWish {
  const mode = wishes.find(([, words]) => words.test(prompt))?.[0] ?? null;
  if (mode === "concise") return { mode, revertToDefault: true };
  return mode === "instructional" ? { mode, continuousSteps: wantsAllSteps.test(prompt) } : { mode };
}

const otherNames: Partial<Record<VoiceModeId, string>> = {
  storyteller: "story story_mode storytelling narrator narration bedtime_story",
  verbatim_reader: "reader reading read_aloud verbatim audiobook",
  instructional: "steps step_by_step guide recipe tutorial",
  podcast_host: "podcast deep_dive explainer tutor",
  brainstorm: "riff jam",
  whisper_companion: "whisper quiet asmr",
  tactical_brief: "briefing brief executive_brief",
  project_director: "director pure_director director_mode director_sitrep",
  copilot_silent: "heads_up heads_up_only silent_copilot blockers_only alerts_only",
  navigator_live: "navigator live_copilot copilot_mode co_pilot",
  architect_review: "architect plan_walkthrough walkthrough plan_review",
  concise: "summary default",
};

/** The mode that a model or a stored setting names. */
export function normalizeVoiceDeliveryMode(value = ""): VoiceModeId | null {
  const name = value.trim().toLowerCase().replace(/[\s-]+/g, "_");
  return Object.values(voiceDeliveryModes).find(({ id }) => id === name || otherNames[id]?.split(" ").includes(name))?.id ?? null;
}
