import { z } from "zod";

const releaseSchema = z.object({
  tag_name: z.string(),
  assets: z.array(z.object({
    name: z.string(),
    size: z.number(),
    /** "sha256:…". Very old packages have none. */
    digest: z.string().nullish(),
    browser_download_url: z.url({ protocol: /^https?$/ }),
  })),
});

type Release = z.infer<typeof releaseSchema>;
export type ReleasedPackage = Release["assets"][number];

export interface EngineSystem {
  platform: NodeJS.Platform;
  arch: string;
  hasNvidiaGpu: boolean;
}

/** One way to get the engine onto a machine: packages that are unpacked into the same folder. */
export interface EngineBuild {
  version: string;
  packages: ReleasedPackage[];
}

/** The newest releases first. Rejects with a reason for the owner. */
export async function readReleases(address: string): Promise<Release[]> {
  const { host } = new URL(address);
  const response = await fetch(address, { signal: AbortSignal.timeout(15_000) }).catch(() => {
    throw new Error(`${host} can't be reached. Check the internet connection and try again.`);
  });
  if (response.status === 403 || response.status === 429) {
    throw new Error(`${host} takes no more questions from this connection for now. Try again in an hour.`);
  }
  const releases = z.array(releaseSchema).safeParse(await response.json().catch(() => null));
  if (!response.ok || !releases.success) throw new Error(`${host} gave no list of releases. Try again later.`);
  return releases.data;
}

/** What fits this system, the fastest first. A release that is still being published may lack some of it. */
export function buildsFor(system: EngineSystem, releases: readonly Release[]): EngineBuild[] {
  for (const { tag_name: version, assets } of releases) {
    const builds = buildNames(system).flatMap((name) => {
      const pattern = new RegExp(`^llama-.+-bin-${name}\\.(zip|tar\\.gz)$`);
      // Of several versions of CUDA the lowest runs with the most drivers.
      const main = assets.filter((asset) => pattern.test(asset.name)).sort((a, b) => compareNames(a.name, b.name))[0];
      if (!main) return [];
      const cuda = /win-cuda-.+$/.exec(main.name)?.[0];
      const library = assets.find((asset) => asset.name === `cudart-llama-bin-${cuda}`);
      return [{ version, packages: library ? [main, library] : [main] }];
    });
    if (builds.length > 0) return builds;
  }
  return [];
}

function buildNames({ platform, arch, hasNvidiaGpu }: EngineSystem): string[] {
  if (platform === "darwin") return [`macos-${arch}`];
  if (platform === "linux") return [`ubuntu-vulkan-${arch}`, `ubuntu-${arch}`];
  if (platform !== "win32") return [];
  const usual = [`win-vulkan-${arch}`, `win-cpu-${arch}`];
  return hasNvidiaGpu ? [`win-cuda-[\\d.]+-${arch}`, ...usual] : usual;
}

function compareNames(a: string, b: string): number {
  return a.localeCompare(b, "en", { numeric: true });
}
