/** One call to a server. */
export interface RequestConfig {
  /** A path template of `endpoints`. */
  url: string;
  method: "GET" | "POST" | "PUT" | "DELETE";
  /** Each value takes the first place of its placeholder; a missing one leaves that place empty. */
  urlParams?: Record<string, string | number | boolean | undefined>;
  /** A form or bytes go as they are, anything else as JSON. */
  data?: unknown;
  headers?: Record<string, string>;
  /** By default the knowledge base's server for "/ks" paths, else the account's. */
  baseURL?: string;
  /** By default the answer is read as JSON, and as text where it is none. */
  responseType?: "json" | "arraybuffer" | "blob";
  /** Send and accept cookies across origins. */
  withCredentials?: boolean;
  /** Leave the token out, because the address is not one of the account's servers. */
  anonymous?: boolean;
  /** Give the whole answer, whatever its return code. */
  returnData?: boolean;
  /** Keep parameters and body out of the log. Required of every call that carries a secret. */
  noLog?: boolean;
  /** For "/ks" paths: ask the server of the personal knowledge base. */
  useDefaultKbServer?: boolean;
  /** An expired token fails the call instead of being renewed. */
  ignoreRenewToken?: boolean;
  /** Set on the repeat after a knowledge base has moved, so that there is only one. */
  reGetKbServer?: boolean;
  /** How long, in ms, the server may take to begin its answer, where the usual minute is too short. */
  timeout?: number;
}

/** The path with its placeholders filled. */
export function fillPath({ url, urlParams = {} }: Pick<RequestConfig, "url" | "urlParams">): string {
  let path = url;
  for (const [name, value] of Object.entries(urlParams)) {
    path = path.replace(`:${name}`, () => encodeURIComponent(value ?? ""));
  }
  return path;
}

/** Whether the body is sent as it is, not as JSON. */
export function isRawBody(data: unknown): data is FormData | Blob | BufferSource {
  return data instanceof FormData || data instanceof Blob || data instanceof ArrayBuffer || ArrayBuffer.isView(data);
}
