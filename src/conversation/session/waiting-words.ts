type FindWaiting = (sessionId: string) => readonly string[];

let findWaiting: FindWaiting = () => [];

/** To be called once by whoever keeps the prompts that wait for their turn. Gives back what ends that. */
export function tellWaitingWords(find: FindWaiting): () => void {
  findWaiting = find;
  return () => (findWaiting = () => []);
}

/** What the owner has written in a chat since its task began, and nobody has taken up yet. */
export function waitingWordsIn(sessionId: string): readonly string[] {
  return findWaiting(sessionId);
}
