/*
 * Finds out whether the maker offers another version and keeps the answer in the fleet's state as
 * centralUpdateStatus. A shell that can check for itself is asked first; without one, the release
 * manifest is read from the download site and brought into the same shape. Both roads end in one
 * status, but each has its own wording for the status line. Where no check is allowed or no usable
 * answer comes, the caller gets undefined and the status from an earlier check stays.
 */
import { manifestPath, releaseManifestSchema, type ReleaseManifest } from "#common/fleet/release-manifest.ts";
import type { CentralUpdateStatus } from "#common/operations/update-operations.ts";
import { request } from "#platform/http/request.ts";
import { getShellBridge } from "#platform/shell/shell-bridge.ts";
import { BrandConfig } from "#settings/brand-config.ts";
import { isLocalOnly } from "#settings/chosen-model.ts";
import { loadSettings } from "#settings/settings-store.ts";
import { isRealVersion, resolveAppVersion } from "../app-version.ts";
import type { FleetCore } from "../fleet-types.ts";
import type { UpdateOperations } from "./update-types.ts";

const manifestPatienceMs = 15_000;

/** False where nobody knows of newer versions, and while the owner lets nothing leave this computer. */
export function canLookForUpdates(): boolean {
  return (BrandConfig.downloadSiteUrl !== "" || getShellBridge()?.fleetCheckUpdates !== undefined) && !isLocalOnly(loadSettings());
}

/** Whether there is another version than the one that runs here. */
export function createUpdateCheck(core: FleetCore): Pick<UpdateOperations, "checkCentralUpdates"> {
  return {
    async checkCentralUpdates(isSilent = false) {
      if (!canLookForUpdates()) return undefined;
      // Gives false for a silent check, and spreading false adds no field, so the status line
      // keeps what it said before.
      const say = (lastStatusMessage: string) => !isSilent && { lastStatusMessage };
      const { fleetCheckUpdates } = getShellBridge() ?? {};
      core.update({ isCheckingUpdates: !isSilent, ...say("Looking for a new version…") });
      // A host that rejects counts as one that doesn't answer; otherwise the next line wouldn't
      // run and isCheckingUpdates would stay on.
      const answer = await (fleetCheckUpdates ? fleetCheckUpdates().catch(() => null) : readManifest());
      core.update({ isCheckingUpdates: false });
      if (!answer?.ok) {
        core.update({ ...say(answer?.error ?? "The maker's site doesn't answer at the moment.") });
        return undefined;
      }
      // The flag belongs to the answer and not to the status, so it is dropped before the rest is
      // stored.
      const { ok: _ok, ...status } = answer;
      core.update({ centralUpdateStatus: status, ...say(fleetCheckUpdates ? outcomeOfHost(status) : outcomeOfSite(status)) });
      return status;
    },
  };
}

function outcomeOfSite({ githubUpdateAvailable: isNewer, githubLatestVersion: latest, currentVersion }: CentralUpdateStatus): string {
  return isNewer ? `🎉 Newer Vyra Bot v${latest} available on Cloudflare R2! Tap "Update This Device" to install.` : `✅ Vyra Bot v${currentVersion} is up to date with Cloudflare R2!`;
}

/**
 * Compares runs of digits as numbers: "1.10.0" comes after "1.9.0", where a plain comparison of
 * text would put it before.
 */
const byNumber = new Intl.Collator("en", { numeric: true });

function outcomeOfHost({ githubUpdateAvailable: isNewer, githubReleaseName: name, githubLatestVersion: latest, currentVersion, problem }: CentralUpdateStatus): string {
  // The maker may have taken the newest back.
  if (isNewer && isRealVersion(latest) && byNumber.compare(latest, currentVersion) < 0) return `The maker's site has ${name}, which is older than yours.`;
  // What is in the way stands beside the version, for as long as it is.
  return isNewer ? `🎉 Newer release (${name}) found!${problem ? "" : ' Click "Update This Device".'}` : `✅ Up to date (v${currentVersion}).`;
}

async function readManifest(): Promise<(CentralUpdateStatus & { ok: true }) | null> {
  // The time makes each address a new one, so that no cache on the way answers with an earlier
  // manifest.
  const address = `${BrandConfig.downloadSiteUrl}${manifestPath}?at=${Date.now()}`;
  const answer = await request(address, { via: "host", isOwnersAddress: true, firstByteMs: manifestPatienceMs, silenceMs: manifestPatienceMs, headers: { "Cache-Control": "no-cache" } });
  // A body that isn't JSON becomes null, which the schema refuses like any other wrong shape. Both
  // end as undefined here and as null for the caller.
  const manifest = answer.ok ? releaseManifestSchema.safeParse(await answer.response.json().catch(() => null)).data : undefined;
  return manifest ? { ok: true, ...statusOf(manifest) } : null;
}

function statusOf({ version, releaseDate, notes, androidApk }: ReleaseManifest): CentralUpdateStatus {
  const currentVersion = resolveAppVersion();
  // A manifest without a version counts as the one that runs here, so it never announces an
  // update.
  const latest = version ?? currentVersion;
  const androidAddress = `${BrandConfig.downloadSiteUrl}/download/android`;
  return {
    currentVersion, currentBuildIso: releaseDate ?? new Date().toISOString(), githubConnected: true, githubLatestVersion: latest,
    githubReleaseName: `Cloudflare R2 v${latest}`, githubPublishedAt: releaseDate ?? "", githubExeDownloadUrl: androidApk?.url ?? androidAddress,
    githubNotes: notes ?? "", githubUpdateAvailable: latest !== currentVersion, localFleetUpdateUrl: androidAddress, checkedAt: Date.now(), problem: "",
  };
}
