/** Replies that hold whatever a reply can hold. */
export const english = `I compared the three routes. **The coast path is the one to take**: it is the shortest, and the huts are open.[^huts]

## What changed

1. The ferry leaves at \`07:40\`, not at 08:10.
2. The hut at the lake is closed until May.
   - It has no water either.
   - The next one is two hours on.
3. ~~Bring a tent.~~ Not needed.

| Route | Distance | Climb | Notes |
| :-- | --: | --: | :-- |
| Coast | 18 km | 420 m | Ferry at both ends |
| Ridge | 21 km | 1,130 m | Snow above 900 m |
| Valley | 26 km | 310 m | Asphalt for 9 km |

\`\`\`ts
/** The time that a route takes, by Naismith's rule. */
export function hours(kilometres: number, climb: number): number {
  return kilometres / 5 + climb / 600 // "rests" not counted
}
\`\`\`

> Snow on the ridge is expected until the middle of April.

- [x] Book the ferry
- [ ] Ask @Rosa about the stove

The forecast is on [the weather service's page](https://example.com/forecast), and here is the map: ![Map of the coast path](https://example.com/map.png)

[^huts]: Checked this morning; the warden answers the phone until **18:00**.
`

/**
 * Holds the same kinds of blocks in the same order as the English reply, so a change to one
 * belongs in the other too. The bold words in the first line end in a full-width colon with a
 * character right behind the marks, a place where plain Markdown rules would not close them. The
 * spaces around the mention matter as well: a name counts only after a space or certain
 * punctuation and before a space, punctuation or the end, so a Chinese character touching it would
 * leave it as plain text.
 */
export const chinese = `我比较了三条路线。**建议走海岸线：**路程最短，沿途的小屋也都开放。[^huts]

## 有什么变化

1. 渡轮 \`07:40\` 出发，不是 08:10。
2. 湖边的小屋五月前不开放。
   - 那里也没有水。
   - 下一间要再走两个小时。
3. ~~带上帐篷~~ 不需要了。

| 路线 | 距离 | 爬升 | 备注 |
| :-- | --: | --: | :-- |
| 海岸 | 18 公里 | 420 米 | 两端都有渡轮 |
| 山脊 | 21 公里 | 1130 米 | 900 米以上有雪 |
| 山谷 | 26 公里 | 310 米 | 有 9 公里柏油路 |

\`\`\`ts
/** 按奈史密斯法则估算用时。 */
export function hours(kilometres: number, climb: number): number {
  return kilometres / 5 + climb / 600 // 不含“休息”
}
\`\`\`

> 山脊上的积雪预计到四月中旬才会融化。

- [x] 预订渡轮
- [ ] 问问 @Rosa 炉子的事

天气预报见[气象服务的页面](https://example.com/forecast)，地图在这里：![海岸线地图](https://example.com/map.png)

[^huts]: 今天早上核对过；管理员 **18:00** 前接听电话。
`
