/** Where programs read their passwords and keys from: ".env", ".env.local", "production.env". */
export function isEnvFile(path: string): boolean {
  return /(?:^|[\\/])(?:\.env[^\\/]*|[^\\/]+\.env)[\\/.]*$/i.test(path);
}
