// The exchange seals its replies in the same form.

export const envelopePrefix = "VYRA_HIVE_ENV_V1:";
/** In bytes, at the envelope's start. */
export const vectorLength = 12;

/** The text whose SHA-256 digest is the key. */
export function envelopeKeyText(sessionToken: string, deviceInstallId: string): string {
  return ["vyra-hive-envelope-v1", sessionToken.trim(), deviceInstallId.trim()].join("|");
}
