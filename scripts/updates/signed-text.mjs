/** What the maker signs of a release, as host/updates/ reads it: an older package can't be passed off as another version. */
export const signedText = (version, sha256) => `quendrel-studio ${version} ${sha256}`;
