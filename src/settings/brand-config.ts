import { version } from "../../package.json";

// They come from the environment of the build.
const gatewayAddress: string | undefined = import.meta.env.VITE_CLOUD_GATEWAY_URL;
const downloadSite: string | undefined = import.meta.env.VITE_DOWNLOAD_SITE_URL;
const channel: string | undefined = import.meta.env.VITE_DISTRIBUTION_CHANNEL;

function withoutEnd(address = ""): string {
  return address.trim().replace(/\/+$/, "");
}

/** What the program shows of itself, and where its maker's services are. */
export const BrandConfig = {
  appName: "Quendrel",
  studioName: "Quendrel Studio",
  assistantName: "Oriwen",
  /** Without a slash at its end; "" in a build that was given none. */
  activeCloudGatewayUrl: withoutEnd(gatewayAddress),
  /** Where newer versions are; as above. */
  downloadSiteUrl: withoutEnd(downloadSite),
  masteringPreset: {
    oriwen: {
      name: "Deep Velvet Broadcast",
      subCutHz: 65,
      lowShelfHz: 120,
      lowShelfGainDb: 6,
      warmMidHz: 340,
      warmMidQ: 0.9,
      warmMidGainDb: 3.5,
      crispHighShelfHz: 5800,
      crispHighShelfGainDb: 4.5,
      silkAirHz: 9500,
      silkAirQ: 0.7,
      silkAirGainDb: 1.6,
      compressorThresholdDb: -10,
      compressorKneeDb: 12,
      compressorRatio: 3,
      compressorAttackSec: 0.004,
      compressorReleaseSec: 0.14,
      pitchRate: 0.95,
      cosmicReverbWet: 0.08,
    },
  },
} as const;

const distributionChannel: "direct" | "playstore" = channel === "playstore" ? "playstore" : "direct";
export const isStoreBuild = distributionChannel === "playstore";
export const appBuildVersion = version;
/** When the last change to this build's sources was made; 0 where nobody has built it. */
export const appBuiltAt = Number(import.meta.env.SOURCES_AT ?? 0);

/** Managed models, and all else that the cloud gateway serves, need a build that knows its address. */
export function isCloudGatewayConnected(): boolean {
  return BrandConfig.activeCloudGatewayUrl !== "";
}
