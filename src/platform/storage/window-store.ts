/**
 * The texts of this window alone. They outlast its reload; where the browser forbids that, nothing does. A window that is
 * opened from this one begins with a copy.
 */
export const windowStore = {
  read(key: string): string | null {
    try {
      return sessionStorage.getItem(key);
    } catch {
      return null;
    }
  },

  write(key: string, text: string): void {
    try {
      sessionStorage.setItem(key, text);
    } catch {
      // Full or forbidden.
    }
  },
};
