// Not built yet.

/** Puts the bots that belong to the owner's ways of working and to his skill packs on the left rail. */
export async function syncPinnedBotsForExperienceModes(
  _experienceModes: readonly string[],
  _installedSkillPacks: readonly string[],
): Promise<void> {}
