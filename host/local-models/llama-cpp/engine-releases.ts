import { z } from "zod";

/** The official releases of the engine, the newest first. Each lists its files with their digests. */
export const officialReleases =
  process.env["DARAVOR_ENGINE_RELEASES"] || "https://api.github.com/repos/ggml-org/llama.cpp/releases?per_page=5";

/** The builds that can run on a machine, the best first. Vulkan drives the graphics processors of all makers. */
const buildsOfMachine: Record<string, readonly RegExp[] | undefined> = {
  "win32 x64": [/-bin-win-vulkan-x64\.zip$/, /-bin-win-cpu-x64\.zip$/],
  "win32 arm64": [/-bin-win-cpu-arm64\.zip$/],
  "linux x64": [/-bin-ubuntu-vulkan-x64\.(tar\.gz|zip)$/, /-bin-ubuntu-x64\.(tar\.gz|zip)$/],
  "linux arm64": [/-bin-ubuntu-vulkan-arm64\.(tar\.gz|zip)$/, /-bin-ubuntu-arm64\.(tar\.gz|zip)$/],
  "darwin arm64": [/-bin-macos-arm64\.(tar\.gz|zip)$/],
  "darwin x64": [/-bin-macos-x64\.(tar\.gz|zip)$/],
};

const releasesSchema = z.array(z.object({
  assets: z.array(z.object({
    name: z.string().regex(/^\w[\w.+-]*$/),
    size: z.number().positive(),
    digest: z.string().nullish(),
    browser_download_url: z.url(),
  })),
}));

export interface EngineBuild {
  name: string;
  size: number;
  /** In hexadecimal; null where the release names none. */
  sha256: string | null;
  address: string;
}

/** The newest builds for this machine. A release that is being made may not have them yet. */
export async function listEngineBuilds(releases: string, signal: AbortSignal): Promise<EngineBuild[]> {
  const response = await fetch(releases, { signal, headers: { accept: "application/json" } });
  if (!response.ok) throw new Error(`${new URL(releases).host} answered with status ${response.status}. Try again later.`);
  const patterns = buildsOfMachine[`${process.platform} ${process.arch}`] ?? [];
  for (const { assets } of releasesSchema.parse(await response.json())) {
    const builds = patterns.flatMap((pattern) => assets.filter(({ name }) => pattern.test(name)));
    if (builds.length > 0) return builds.map(toBuild);
  }
  throw new Error("The engine has no release for this kind of computer.");
}

function toBuild({ name, size, digest, browser_download_url: address }: z.infer<typeof releasesSchema>[number]["assets"][number]): EngineBuild {
  return { name, size, sha256: /^sha256:([0-9a-f]{64})$/i.exec(digest ?? "")?.[1]?.toLowerCase() ?? null, address };
}
