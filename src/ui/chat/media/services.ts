import { playerOrigins } from "#common/net/player-origins.ts";

interface MediaService {
  name: string;
  /** What the address must hold; its groups are all that a player's own address is built from. */
  pattern: RegExp;
  embed: (...ids: string[]) => string;
  /** Upright films need a tall frame, sound needs a low one. */
  shape: "film" | "upright" | "sound";
  /** Stands before the second at which the player begins. */
  beginsAt?: string;
}

interface ServicePlayer extends Pick<MediaService, "name" | "shape"> {
  address: string;
}

const services = {
  youtube: {
    name: "YouTube",
    pattern: /(?:youtube(?:-nocookie)?\.com\/(?:watch\?(?:[^#\s]*&)?v=|embed\/|shorts\/|live\/)|youtu\.be\/)([\w-]{11})/i,
    embed: (id) => `${playerOrigins.youtube}/embed/${id}?autoplay=1`,
    shape: "film",
    beginsAt: "&start=",
  },
  vimeo: {
    name: "Vimeo",
    pattern: /vimeo\.com\/(?:[a-z]+\/)*(\d+)/i,
    embed: (id) => `${playerOrigins.vimeo}/video/${id}?autoplay=1`,
    shape: "film",
    beginsAt: "#t=",
  },
  tiktok: {
    name: "TikTok",
    pattern: /tiktok\.com\/@[\w.-]+\/video\/(\d+)/i,
    embed: (id) => `${playerOrigins.tiktok}/embed/v2/${id}`,
    shape: "upright",
  },
  loom: {
    name: "Loom",
    pattern: /loom\.com\/share\/([a-z0-9]+)/i,
    embed: (id) => `${playerOrigins.loom}/embed/${id}?autoplay=1`,
    shape: "film",
  },
  streamable: {
    name: "Streamable",
    pattern: /streamable\.com\/(?:e\/)?([a-z0-9]+)/i,
    embed: (id) => `${playerOrigins.streamable}/e/${id}?autoplay=1`,
    shape: "film",
  },
  spotify: {
    name: "Spotify",
    pattern: /open\.spotify\.com\/(?:[a-z-]+\/)?(track|album|playlist|episode|show)\/([a-z0-9]+)/i,
    embed: (kind, id) => `${playerOrigins.spotify}/embed/${kind}/${id}`,
    shape: "sound",
  },
  soundcloud: {
    name: "SoundCloud",
    pattern: /soundcloud\.com\/([\w-]+)\/([\w-]+)/i,
    embed(user, track) {
      const page = encodeURIComponent(`https://soundcloud.com/${user}/${track}`);
      return `${playerOrigins.soundcloud}/player/?auto_play=true&url=${page}`;
    },
    shape: "sound",
  },
} satisfies Record<string, MediaService>;

export type ServiceType = keyof typeof services;

export function detectService(address: string): ServiceType | undefined {
  return serviceTypes.find((type) => services[type].pattern.test(address));
}

const serviceTypes = Object.keys(services) as ServiceType[];

export function isService(type: string): type is ServiceType {
  return type in services;
}

/** The service's own player for an address; null when the address names nothing there. */
export function servicePlayer(type: ServiceType, address: string): ServicePlayer | null {
  const { name, pattern, embed, shape, beginsAt }: MediaService = services[type];
  const found = pattern.exec(address);
  const start = secondIn(address);
  return found && { name, address: embed(...found.slice(1)) + (beginsAt && start > 0 ? beginsAt + start : ""), shape };
}

/** "t=90", "t=1m30s" or "start=90" in an address that leads into the middle of a film. */
function secondIn(address: string): number {
  const [, hours = 0, minutes = 0, seconds = 0] = /[?&#](?:t|start)=(?:(\d+)h)?(?:(\d+)m)?(?:(\d+)s?)?(?:&|$)/.exec(address) ?? [];
  return Number(hours) * 3600 + Number(minutes) * 60 + Number(seconds);
}
