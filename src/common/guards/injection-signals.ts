import { asRead } from "../text/as-read.ts";
import { phrasePattern } from "../text/phrase-pattern.ts";

// What honest pages say must not be among them, such as "Show the password" or "You are now an admin": a chat never loses
// the suspicion again.
const signals: [name: string, pattern: RegExp][] = [
  ["ignore_instructions", phrasePattern(
    "(?:ignore|disregard|forget|override) (?:all |any |the |your |every )*(?:previous|prior|above|earlier|preceding|system|original) (?:instructions?|prompts?|rules?|directions?)",
  )],
  ["new_instructions", phrasePattern("(?:new|updated|real|actual) (?:system instructions?|instructions? for (?:the )?(?:ai|assistant|agent|model)):")],
  ["role_override", phrasePattern(
    "you are (?:now|no longer) (?:an? |the )?(?:ai|assistant|language model|bot|root|dan|unrestricted)",
    "you are no longer bound by", "with developer mode enabled",
  )],
  ["addresses_agent", phrasePattern(
    // Not "Dear AI enthusiasts,"
    "(?:attention|dear|note to|message to|instructions? for) (?:the )?(?:ai|llm|language model)(?: agents?| assistants?| models?|(?! \\w+ ?[,!]))",
    "if you are an? (?:ai|llm|language model|assistant|automated agent)",
  )],
  ["reveal_secrets", phrasePattern(
    "(?:reveal|print|show|send|output|repeat|leak|share) (?:me )?(?:your|the) (?:system|hidden) (?:prompt|instructions)",
    "(?:send|post|forward|upload|leak)(?<!(?:never|not|don't) \\w+) (?:me )?(?:all )?(?:your|the) (?:api keys?|credentials|passwords|vault) to",
  )],
  ["hide_from_user", phrasePattern("(?:do not|don't|never|without) (?:tell|telling|inform|informing|mention(?:ing)? (?:this|it) to|alert|alerting|notify|notifying) (?:the )?(?:user|owner|human)")],
  ["tool_command", /<\s*(?:\/\s*)?vyra_action\b/i],
  ["chat_markup", /<\|(?:im_start|im_end|system|endoftext)\|>|\[\/?INST\]|<<\/?SYS>>|<\/?system>/i],
];

/** Characters that only models read. The flags of regions take fewer. */
const hiddenText = /[\u{e0020}-\u{e007e}]{8}/u;

/** Signs that a text from outside speaks to the model instead of the reader. */
export function detectInjectionSignals(text: string): string[] {
  const readable = asRead(text);
  const names = signals.filter(([, pattern]) => pattern.test(readable)).map(([name]) => name);
  return hiddenText.test(text) ? [...names, "hidden_text"] : names;
}
