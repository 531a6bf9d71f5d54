/** Why a tool call did not run. */
export const calls = {
  refused: 'Tool approval failed / 无法完成工具审批',
  stopped: 'Stopped / 已停止',
  tooSlow: 'The permission check took too long (the computer is busy), so nothing ran. Nothing was refused: try the same step again. / 权限检查超时（电脑太忙），这一步没有执行，也没有被拒绝，请再试一次。',
  unreadable: (error: string): string => [
    `工具参数不是合法的 JSON，没有执行（${error}）。字符串里的反斜杠要写成 \\\\、换行写成 \\n、双引号写成 \\"；内容很长时分几次写。`,
    `The tool arguments were not valid JSON, so nothing ran (${error}). In strings write a backslash as \\\\, a newline as \\n and a double quote as \\"; split very long content into several calls.`,
  ].join('/ '),
}
