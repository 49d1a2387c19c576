/** Undefined for a text that is no JSON. */
export function parseJson(text: string): unknown {
  // Nothing is stored there. For an error, the browser looks through the whole program to say where it happened.
  if (text === "") return undefined;
  try {
    return JSON.parse(text);
  } catch {
    return undefined;
  }
}
