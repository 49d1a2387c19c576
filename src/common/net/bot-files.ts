/**
 * A bot's id is a part of addresses, and names the folder of the bot's files. Two names are taken: models call the
 * bot at work "active", and what all bots share is kept under the other.
 */
export const botIdPattern = /^(?!.*\.\.|(?:active|__shared__)$)\w[\w.-]{0,99}$/;

const assetScheme = "vyra-asset://";
/** The host's address for the pictures of bots. */
export const botAssetPath = "/bot-asset";

export function botAssetUrl(botId: string, fileName: string): string {
  return `${assetScheme}${botId}/${fileName}`;
}

/** The address under which the page can show a picture: browsers don't know the scheme that bots keep it under. */
export function shownImageUrl(url: string): string {
  if (!url.startsWith(assetScheme)) return url;
  return `${botAssetPath}?file=${encodeURIComponent(url.slice(assetScheme.length))}`;
}

export function isBotAssetUrl(url: string): boolean {
  return url.startsWith(assetScheme);
}
