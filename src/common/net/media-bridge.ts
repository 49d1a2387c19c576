/** Where the host hands out files that the owner has opened to the studio, and media from the web. */
export const mediaBridgePath = "/api/bridge/media";
/** Takes a file as it is, with its name as a parameter, or the record of `saveMediaAttachment`. */
export const mediaUploadPath = "/api/bridge/media/upload";
/** Players can't send headers, so the right to read media travels in the address. */
export const mediaTokenParameter = "token";
export const bridgeTokenHeader = "x-daravor-bridge-token";

/** The address of a stored file, without the token: that is another after each start. */
export function storedMediaUrl(path: string): string {
  return `${mediaBridgePath}?path=${encodeURIComponent(path)}`;
}
