import type { MessageTable } from "../../../brindle/index.ts";

/** By the editor's language: where the application words things differently. */
export const hostTexts: Partial<Record<string, MessageTable>> = {
  "zh-CN": {
    comment: {
      count: "评论数({num})",
      hide: "隐藏评论",
      show: "显示评论",
      placeholder: "输入评论",
      sendTitle: "按Enter发送评论",
      replyTitle: "按Enter回复评论",
      isFirst: "已经是第一条评论",
      isLast: "已经是最后一条评论",
    },
    fontType: {
      addComment: "添加评论",
    },
    office: {
      comment: "评论",
    },
    checkbox: {
      placeholder: "编辑待办事项，输入@可指派成员、设置日期",
    },
  },
  "zh-TW": {
    comment: {
      count: "評論數({num})",
      hide: "隱藏評論",
      show: "顯示評論",
      placeholder: "輸入評論",
      sendTitle: "按Enter發送評論",
      replyTitle: "按Enter回複評論",
      isFirst: "已經是第一條評論",
      isLast: "已經是最後一條評論",
    },
    fontType: {
      addComment: "添加評論",
    },
    office: {
      comment: "評論",
    },
    checkbox: {
      placeholder: "編輯待辦事項，輸入@可指派成員、設置日期",
    },
  },
};
