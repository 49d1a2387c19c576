/** Nobody notices a wait of this length. */
const shortWaitMs = 700;
const spokenMsPerCharacter = 68;
/** Between two clauses it sounds as if somebody thinks. */
const longestPauseMs = 400;
/** The voice needs some words to find its melody. */
const shortestPiece = 20;
/** There, everybody makes a pause. */
const clauseEnd = /[,;:—]\s+/g;

/** A long sentence for which the owner waits in silence is rendered by clauses, if each is ready by the time the one before has been heard. */
export function cutForFirstSound(sentence: string, renderMsPerCharacter: number, pace = 1): string[] {
  // A cue may be meant for the whole of it.
  if (sentence.length * renderMsPerCharacter <= shortWaitMs || sentence.includes("<")) return [sentence];
  const pieces = [...sentence.matchAll(clauseEnd)].map(({ index, 0: mark }) => [sentence.slice(0, index + 1), sentence.slice(index + mark.length)] as const);
  const fitting = pieces.find(([clause, rest]) =>
    Math.min(clause.length, rest.length) >= shortestPiece && rest.length * renderMsPerCharacter <= (clause.length * spokenMsPerCharacter) / pace + longestPauseMs);
  return fitting ? [...cutForFirstSound(fitting[0], renderMsPerCharacter, pace), fitting[1]] : [sentence];
}
