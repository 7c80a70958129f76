/**
 * Holds the editor's version string in one shared constant.
 */
export const EDITOR_VERSION = "0.0.701";
