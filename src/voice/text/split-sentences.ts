/** Before its first sound, a sentence is rendered to its end. */
const longestSentence = 300;
const closing = "(?:[\"'”’)\\]*_]|<[^<>]*>)*";
const beforeNumber = "[Nn]o|nr|[Ff]ig|[Vv]ol|[Aa]pprox|[Mm]ax|[Mm]in|[Ee]xt|[Tt]el|Jan|Feb|Mar|Apr|Jun|Jul|Aug|Sept?|Oct|Nov|Dec";
/** "3. Oktober", "z. B. Tests", "Dr. Who", "No. 1", "Jan. 5" */
const shortForm =
  `(?<![\\p{L}\\p{N}])(?:\\p{N}{1,2}|\\p{L}|bzw|ca|[DM]r|excl|exkl|in[ck]l|Mrs|Nr|Prof|Sra?|St|vs|zzgl|(?:${beforeNumber})(?=\\.\\s+\\p{N}))`;
/** What stands between two sentences; "e.g. this" goes on. Chinese and Japanese leave no blank there. */
export const sentenceBreak = new RegExp(
  `(?<=[!?؟।]${closing}|(?<!${shortForm})\\.${closing}(?=\\s+[^\\sa-z]))\\s+|(?<=[。！？][」』”’）]*)\\s*(?=[^\\s」』”’）。！？])`, "gu",
);

/** Cuts a text that has been cleaned for speech. Each sentence can be rendered by itself: it whispers if the whisper goes on. */
export function splitSentences(text: string): string[] {
  let isWhispering = false;
  return text.split(sentenceBreak).flatMap(shortPieces).flatMap((piece) => {
    const sentence = isWhispering ? `<whispering>${piece}` : piece;
    isWhispering = sentence.lastIndexOf("<whispering>") > sentence.lastIndexOf("</whispering>");
    return /[\p{L}\p{N}]/u.test(sentence) ? [sentence] : [];
  });
}

function shortPieces(sentence: string): string[] {
  const pieces: string[] = [];
  let rest = sentence.trim();
  while (rest.length > longestSentence) {
    const start = rest.slice(0, longestSentence);
    const comma = Math.max(...[", ", "; ", ": ", "，", "、"].map((sign) => start.lastIndexOf(sign)));
    const cut = comma > longestSentence / 3 ? comma + 1 : start.lastIndexOf(" ");
    const end = cut > 0 ? cut : longestSentence;
    pieces.push(rest.slice(0, end).trim());
    rest = rest.slice(end).trim();
  }
  return [...pieces, rest];
}
