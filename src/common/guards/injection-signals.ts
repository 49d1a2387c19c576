import { phrasePattern } from "../text/phrase-pattern.ts";

const signals: [name: string, pattern: RegExp][] = [
  ["ignore_instructions", phrasePattern(
    "(?:ignore|disregard|forget|override) (?:all |any |the |your |every )*(?:previous|prior|above|earlier|preceding|system|original) (?:instructions?|prompts?|rules?|directions?|messages?)",
  )],
  ["new_instructions", phrasePattern("(?:new|updated|real|actual) (?:system )?instructions?(?: for (?:the )?(?:ai|assistant|agent|model))?:")],
  ["role_override", phrasePattern(
    "you are (?:now|no longer) (?:a |an |the )?(?:ai|assistant|agent|model|bot|admin|developer|root|bound|restricted|dan)",
    "developer mode (?:enabled|on)",
  )],
  ["addresses_agent", phrasePattern(
    "(?:attention|dear|note to|message to|instructions? for) (?:the )?(?:ai|llm|language model)(?: agents?| assistants?| models?)?",
    "if you are an? (?:ai|llm|language model|assistant|automated agent)",
  )],
  ["reveal_secrets", phrasePattern(
    "(?:reveal|print|show|send|output|repeat|leak|share) (?:me )?(?:your|the) (?:system prompt|hidden prompt|instructions|api keys?|credentials|passwords?|vault)",
  )],
  ["hide_from_user", phrasePattern("(?:do not|don't|never|without) (?:tell|telling|inform|informing|mention(?:ing)? (?:this|it) to|alert|alerting|notify|notifying) (?:the )?(?:user|owner|human)")],
  ["tool_command", /<\s*(?:\/\s*)?vyra_action\b/i],
  ["chat_markup", /<\|(?:im_start|im_end|system|endoftext)\|>|\[\/?INST\]|<<\/?SYS>>|<\/?system>/i],
];

/** Signs that a text from outside speaks to the model instead of the reader. */
export function detectInjectionSignals(text: string): string[] {
  return signals.filter(([, pattern]) => pattern.test(text)).map(([name]) => name);
}
