import type { DBSchema } from "idb";
import { indexedStore } from "#platform/storage/indexed-store.ts";

interface ModelCache extends DBSchema {
  blobs: { key: string; value: ArrayBuffer };
}

/** What workers have downloaded of speech models stays in the browser, by its address. */
export const modelCache = indexedStore<ModelCache>({
  name: "vyra_kokoro_onnx_cache_v1",
  version: 1,
  upgrade: (database) => void database.createObjectStore("blobs"),
});
