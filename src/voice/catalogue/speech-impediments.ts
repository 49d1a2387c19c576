// Not built yet.
export function applySpeechImpediments(text: string, _impediments: readonly string[], _intensity = 65): string {
  return text;
}
