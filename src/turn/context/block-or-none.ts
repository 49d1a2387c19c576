/** What stands beside the conversation may help a turn, but never end it: a block that can't be put together is left out. */
export function blockOrNone(build: () => string | false | undefined | null): string {
  try {
    return build() || "";
  } catch (error) {
    console.error("[DaraVor Context] A part of the request could not be put together, and is left out.", error);
    return "";
  }
}
