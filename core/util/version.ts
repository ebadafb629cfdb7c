/** Whether a version is at least the required one: numbers part by part, and a shorter one is the older. */
export function meetsVersion(version: string | number, required: string | number): boolean {
  const own = String(version).split('.').map(Number);
  const wanted = String(required).split('.').map(Number);
  for (const [index, part] of wanted.entries()) {
    if (own[index] === undefined || own[index] < part) return false;
    if (own[index] > part) return true;
  }
  return true;
}
