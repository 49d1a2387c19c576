export interface ReplyFailure {
  /** What went wrong and what to do next. */
  sentence: string;
  /** The provider's own words, where the sentence doesn't have them. */
  detail?: string;
  /** The owner puts it right where provider, model and key are chosen. */
  isAboutModel: boolean;
}

const saysWhatToDo = /\b(?:try again|check|choose|send|add|wait|click|open|press|start)\b/i;
const known: { about: RegExp; sentence: string; isAboutModel?: true }[] = [
  {
    about: /\bAPI[ _-]?key|x-api-key|authenticat|unauthori[sz]ed|credentials|\b40[13]\b/i,
    sentence: "The provider doesn't accept the key. Paste a new one, or choose another provider.",
    isAboutModel: true,
  },
  {
    about: /\bcredit|\bbilling|\bquota|insufficient|\b402\b/i,
    sentence: "The account at the provider is used up. Top it up, or choose another provider.",
    isAboutModel: true,
  },
  { about: /rate.?limit|too many requests|\b429\b/i, sentence: "The provider has had too many requests. Wait a minute, then send it again." },
  {
    about: /context (?:length|window)|too (?:long|large|many tokens)|\b413\b/i,
    sentence: "This chat has become too long for the model. Go on in a new one.",
  },
  { about: /overloaded|unavailable|server error|\b5\d\d\b/i, sentence: "The provider has trouble at the moment. Send it again in a minute." },
  {
    about: /model.{0,60}(?:not (?:found|exist)|unknown)|\b404\b/i,
    sentence: "The provider doesn't know this model. Choose another one.",
    isAboutModel: true,
  },
];

export function explainReplyError(error: string | true): ReplyFailure {
  const reason = error === true ? "" : error.trim();
  const cause = known.find(({ about }) => about.test(reason));
  const isAboutModel = cause?.isAboutModel ?? /choose another (?:provider|model)/i.test(reason);
  if (saysWhatToDo.test(reason)) return { sentence: reason, isAboutModel };
  if (cause) return { sentence: cause.sentence, detail: reason, isAboutModel };
  return { sentence: `${reason || "The reply failed."} Send the message again.`, isAboutModel };
}
