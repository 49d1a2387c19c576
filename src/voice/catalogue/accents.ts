// Not built yet.
export interface AccentDialectOption {
  id: string;
  label: string;
  stylePrompt: string;
  /** The local voice has it only in British. */
  preferredBritishKokoro?: boolean;
}

export const accentDialectOptions: readonly AccentDialectOption[] = [];

export function applyAccentDialect(text: string, _accent: string, _intensity = 75): string {
  return text;
}
