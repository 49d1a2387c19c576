import { z } from "zod";
import { request } from "#platform/http/request.ts";
import { BrandConfig } from "#settings/brand-config.ts";
import { isLocalOnly } from "#settings/chosen-model.ts";
import { loadSettings } from "#settings/settings-store.ts";
import { resolveAppVersion } from "../app-version.ts";
import type { CentralUpdateStatus, FleetCore, UpdateOperations } from "../fleet-types.ts";

const manifestPatienceMs = 15_000;
const text = z.string().optional().catch(undefined);
const manifestSchema = z.object({
  version: z.coerce.string().min(1).optional().catch(undefined), releaseDate: text, notes: text,
  androidApk: z.object({ url: text }).optional().catch(undefined),
});

/** False in a build without the maker's download site, and while the owner lets nothing leave this computer. */
export function canLookForUpdates(): boolean {
  return BrandConfig.downloadSiteUrl !== "" && !isLocalOnly(loadSettings());
}

/** Whether the maker has published another version. */
export function createUpdateCheck(core: FleetCore): Pick<UpdateOperations, "checkCentralUpdates"> {
  return {
    async checkCentralUpdates(isSilent = false) {
      if (!canLookForUpdates()) return undefined;
      const manifest = await readManifest();
      if (!manifest) return undefined;
      const centralUpdateStatus = statusOf(manifest);
      const { githubUpdateAvailable: isNewer, githubLatestVersion: latest, currentVersion } = centralUpdateStatus;
      const lastStatusMessage = isNewer
        ? `🎉 Newer Vyra Bot v${latest} available on Cloudflare R2! Tap "Update This Device" to install.`
        : `✅ Vyra Bot v${currentVersion} is up to date with Cloudflare R2!`;
      core.update({ centralUpdateStatus, ...(!isSilent && { lastStatusMessage }) });
      return centralUpdateStatus;
    },
  };
}

async function readManifest(): Promise<z.infer<typeof manifestSchema> | undefined> {
  const address = `${BrandConfig.downloadSiteUrl}/download/manifest.json?at=${Date.now()}`;
  const answer = await request(address, { via: "host", isOwnersAddress: true, firstByteMs: manifestPatienceMs, silenceMs: manifestPatienceMs, headers: { "Cache-Control": "no-cache" } });
  return answer.ok ? manifestSchema.safeParse(await answer.response.json().catch(() => null)).data : undefined;
}

function statusOf({ version, releaseDate, notes, androidApk }: z.infer<typeof manifestSchema>): CentralUpdateStatus {
  const currentVersion = resolveAppVersion();
  const latest = version ?? currentVersion;
  const androidAddress = `${BrandConfig.downloadSiteUrl}/download/android`;
  return {
    currentVersion, currentBuildIso: releaseDate ?? new Date().toISOString(), githubConnected: true, githubLatestVersion: latest,
    githubReleaseName: `Cloudflare R2 v${latest}`, githubPublishedAt: releaseDate ?? "", githubExeDownloadUrl: androidApk?.url ?? androidAddress,
    githubNotes: notes ?? "", githubUpdateAvailable: latest !== currentVersion, localFleetUpdateUrl: androidAddress, checkedAt: Date.now(),
  };
}
