// Small preferences as JSON in the window's local storage. Losing one is harmless, so failures are only logged.

export function get(key: string): unknown {
  try {
    const json = localStorage.getItem(key);
    return json ? JSON.parse(json) : null;
  } catch (error) {
    console.error(error);
    return null;
  }
}

export function set(key: string, value: unknown): void {
  try {
    localStorage.setItem(key, JSON.stringify(value));
  } catch (error) {
    console.error(error);
  }
}

export function remove(key: string): void {
  localStorage.removeItem(key);
}
