/**
 * Ends the query of a request that has, or announces, a large body; it means nothing to a server. A shell that would
 * have to copy the body to look at the request leaves such a one alone where it can, and a refusal by something in
 * front of the server may then look like a failure of the network.
 */
export const LARGE_BODY_MARK = "&~";
