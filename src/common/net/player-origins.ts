/** Where the players live that chats show in a frame. The studio's page may frame nothing else of the web. */
export const playerOrigins = {
  youtube: "https://www.youtube-nocookie.com",
  vimeo: "https://player.vimeo.com",
  tiktok: "https://www.tiktok.com",
  loom: "https://www.loom.com",
  streamable: "https://streamable.com",
  spotify: "https://open.spotify.com",
  soundcloud: "https://w.soundcloud.com",
};
