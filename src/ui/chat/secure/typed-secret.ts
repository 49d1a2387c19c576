// Not built yet.

export interface TypedSecretDetection {
  mode: "api_key" | "login";
  secret: string;
  /** For keys: the name of the environment variable. */
  envKey?: string;
  username?: string;
  /** What the owner typed, without the secret. */
  strippedText: string;
}

export function detectTypedSecret(_text: string): TypedSecretDetection | null {
  return null;
}
