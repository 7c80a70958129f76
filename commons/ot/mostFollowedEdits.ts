/** The service brings a write's words to where others have moved them if its writer has missed at most so many edits. */
export const MOST_FOLLOWED_EDITS = 200;
