import { LinearFilter, SRGBColorSpace, TextureLoader, type Texture } from "three";
import { shownImageUrl } from "#common/net/bot-files.ts";

const textures = new Map<string, Texture>();
const loaded = new Set<string>();

/** The texture comes back at once; `onReady` is called when its picture is there. One that failed is fetched anew the next time. */
export function loadStageTexture(url: string, onReady: (texture: Texture) => void): Texture {
  const known = textures.get(url);
  if (known && loaded.has(url)) onReady(known);
  if (known) return known;
  const texture = new TextureLoader().load(
    shownImageUrl(url),
    () => {
      loaded.add(url);
      onReady(texture);
    },
    undefined,
    () => textures.delete(url),
  );
  Object.assign(texture, { colorSpace: SRGBColorSpace, minFilter: LinearFilter, magFilter: LinearFilter, generateMipmaps: false });
  textures.set(url, texture);
  return texture;
}
