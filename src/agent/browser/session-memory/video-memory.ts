/*
 * Remembers which videos were watched, in the agent's fields and in a stored record that outlives
 * them. Loading adds the stored entries to the fields and leaves out blobs, bare home pages and a
 * menu's name; remembering a video fills the fields and then saves.
 */
import { z } from "zod";
import { normalizeUrlForComparison } from "#common/net/comparable-address.ts";
import { readableList } from "#common/readable.ts";
import { storedRecord } from "#platform/storage/stored-record.ts";
import type { DockedBrowserAgent } from "../core/contract.ts";
import type { VideoMemoryMethods, WatchedVideoDetail } from "./session-memory-contract.ts";
import { extractCanonicalVideoKey } from "./video-key.ts";

const bareHomePage = /^https?:\/\/(?:(?:www|m|business)\.)?(?:facebook|messenger)\.com\/?(?:\?.*)?$/i;

/**
 * A bad field falls back on its own, so a detail without a readable notesSaved keeps its url.
 * Fields not named here are kept.
 */
const detailSchema: z.ZodType<WatchedVideoDetail> = z.looseObject({
  url: z.string().catch(""),
  title: z.string().optional().catch(undefined),
  notesSaved: z.boolean().catch(false),
});
const videosSchema = z.object({
  keys: readableList(z.string()),
  labels: readableList(z.string()),
  details: readableList(z.tuple([z.string(), detailSchema])),
});
type StoredVideos = z.infer<typeof videosSchema>;

const storedVideos = storedRecord<StoredVideos>({
  key: "daravor_watched_videos_v1",
  schema: videosSchema,
  initial: { keys: [], labels: [], details: [] },
});

export function makeVideoMemory(agent: DockedBrowserAgent): VideoMemoryMethods {
  return {
    loadPersistedWatchedVideos() {
      const { keys, labels, details } = storedVideos.getState();
      for (const key of keys) if (key && !key.startsWith("blob:") && !bareHomePage.test(key)) agent.watchedVideoKeys.add(key);
      for (const label of labels) if (label && label.trim().toLowerCase() !== "facebook menu") agent.watchedVideoLabels.add(label);
      for (const [key, detail] of details) {
        if (!bareHomePage.test(key) && !bareHomePage.test(detail.url)) agent.watchedVideoDetails.set(key, detail);
      }
    },

    // What is stored comes first and the agent's own after it, so for a video in both the agent's
    // detail wins. Nothing is ever taken out of the store here.
    persistWatchedVideos() {
      // Another window may have watched others meanwhile.
      storedVideos.update(({ keys, labels, details }) => ({
        keys: [...new Set([...keys, ...agent.watchedVideoKeys])],
        labels: [...new Set([...labels, ...agent.watchedVideoLabels])],
        details: [...new Map([...details, ...agent.watchedVideoDetails])],
      }));
    },

    extractCanonicalVideoKey,

    rememberWatchedVideo({ url, title }) {
      // An address that is no known form of video is remembered by its comparable form.
      const key = extractCanonicalVideoKey(url) || normalizeUrlForComparison(url);
      if (!key) return;
      agent.watchedVideoKeys.add(key);
      if (title) agent.watchedVideoLabels.add(title);
      agent.watchedVideoDetails.set(key, { url, title, notesSaved: false });
      agent.persistWatchedVideos();
    },
  };
}
