/** The classes of the comment list on a phone that code, style sheets and hosts agree on. */
export const MOBILE_COMMENT_CLASS = {
  BG_MASK: "mobile-comments-mask",
  GROUPS_CONTAINER: "mobile-comment-groups-container",
  GROUPS_SCROLL_CONTAINER: "mobile-comment-groups-scroll-container",
  GROUP_CONTAINER: "mobile-comment-group-container",
  GROUP_SCROLL_CONTAINER: "mobile-comment-group-scroll-container",
  GROUP_SPACE: "mobile-comment-group-space",
  GROUP_ABSTRACT: "mobile-comment-group-abstract",
  PULL_INFO_CONTAINER: "mobile-comment-pull-info-container",
  PULL_INFO: "mobile-comment-pull-info",
  REPLY_COMMENT_CONTAINER: "reply-comment-container",
  REPLY_COMMENT_EDITOR: "reply-comment-editor",
} as const;
