export interface FileBeginning {
  text: string;
  isWhole: boolean;
}

const mostCharacters = 1_000_000;

/** Reads a text as far as a preview needs it, however large the file is. */
export async function readBeginning(address: string, signal: AbortSignal): Promise<FileBeginning> {
  const answer = await fetch(address, { signal });
  if (!answer.ok || !answer.body) throw new Error(`The file can't be read (status ${answer.status}).`);
  const reader = answer.body.getReader();
  const decoder = new TextDecoder();
  let text = "";
  while (text.length < mostCharacters) {
    const { done, value } = await reader.read();
    if (done) return { text: text + decoder.decode(), isWhole: true };
    text += decoder.decode(value, { stream: true });
  }
  await reader.cancel();
  return { text, isWhole: false };
}
