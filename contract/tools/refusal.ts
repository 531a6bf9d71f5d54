/** What a step answers that a topic in planning mode doesn't carry out. Pages know it by its exact words. */
export const PLAN_READ_ONLY =
  '当前话题为只读规划模式，此操作不会执行；切换到执行模式后重试 / This topic is in read-only Plan mode; switch to execution mode before retrying this operation'
