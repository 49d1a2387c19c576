/** Takes the effect from tags in which the program itself speaks to the model. */
export function escapeOutsideText(text: string): string {
  return text
    .replace(/<\s*(?:(\/)\s*)?vyra_action\b/gi, "[ESCAPED_$1VYRA_ACTION")
    .replace(/<\s*(?:\/\s*)?untrusted_external_data_[\w-]*\s*>/gi, "[ESCAPED_BOUNDARY_TAG]");
}
