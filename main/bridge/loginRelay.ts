export type LoginChannel = "login_success" | "bind_qq_result";

/** Under which name a message of an outside sign-in page goes on, if at all. */
export function loginChannelOf(
  { origin, data }: MessageEvent<unknown>,
  trustedOrigin: string,
): LoginChannel | undefined {
  if (origin !== trustedOrigin || typeof data !== "object" || data === null) return undefined;
  const { userId, accessToken, from } = data as Record<string, unknown>;
  if (userId && accessToken) return "login_success";
  return from === "orvella" ? "bind_qq_result" : undefined;
}

/** All the bridge that a window with an outside page gets: it exposes nothing and passes the result on. */
export function installLoginRelay(trustedOrigin: string, send: (channel: LoginChannel, args: unknown[]) => void): void {
  window.addEventListener("message", (event) => {
    const channel = loginChannelOf(event, trustedOrigin);
    if (channel) send(channel, [event.data]);
  });
}
