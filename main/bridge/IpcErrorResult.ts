/** How a failure of the main process travels to the page, where it is thrown again. */
export interface IpcErrorResult {
  error: {
    code?: string | number;
    message: string;
    externCode?: unknown;
    sourceStack: string;
    isNetworkError?: boolean;
    networkStatus?: number;
  };
}
