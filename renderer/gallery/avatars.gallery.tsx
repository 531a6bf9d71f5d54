/*
 * Lays out avatars by shape, eyes and state, then groups, cached looks and the logo in its
 * variants. The rows are mapped from the lists the kit itself exports, so a shape, an eye or a
 * state added there appears here without a change. The page holds no state.
 */
import { Avatar } from '../kit/Avatar.tsx'
import { avatarEyes, avatarShapes, avatarStates } from '../kit/avatarPaths.ts'
import { CachedAvatar, CachedGroupAvatar } from '../kit/CachedAvatar.tsx'
import { Logo } from '../kit/Logo.tsx'
import { avatarColors } from '../kit/tones.ts'
import { Exhibit, Exhibition } from './Exhibit.tsx'

/**
 * The group row cuts its members from the front of one list, so larger groups repeat the faces of
 * smaller ones; the count of 0 shows what an empty group looks like.
 */
export function Avatars() {
  // One member for each colour. Eyes repeat after five, so the member at index 5 has the eyes of
  // index 0 again, while a colour beyond the end of the shapes falls back to `blob`.
  const members = avatarColors.map((color, index) => ({ shape: avatarShapes[index] ?? 'blob', color, eyes: avatarEyes[index % 5] ?? 'dot' }))
  return (
    <Exhibition>
      <Exhibit name="Shapes and colours" wide>
        {avatarShapes.map((shape, index) => <Avatar key={shape} shape={shape} color={avatarColors[index % 10] ?? 'violet'} size={56} label={shape} />)}
      </Exhibit>
      <Exhibit name="Eyes">
        {avatarEyes.map((eyes) => <Avatar key={eyes} eyes={eyes} color="blue" size={48} label={eyes} />)}
      </Exhibit>
      <Exhibit name="States">
        {avatarStates.map((state) => <Avatar key={state} state={state} color="teal" shape="circle" size={48} label={state} />)}
      </Exhibit>
      <Exhibit name="Groups">
        {[0, 1, 2, 3, 4, 7].map((count) => <CachedGroupAvatar key={count} members={members.slice(0, count)} />)}
        <CachedGroupAvatar members={members.slice(0, 7)} size={72} />
      </Exhibit>
      <Exhibit name="As the start-up display keeps them">
        <CachedAvatar label="Bot" size={44} look={{ shape: 'square', color: 'gray', eyes: 'dot' }} />
        <CachedAvatar label="Bot" size={44} look={{ shape: 'blob', color: 'gray', eyes: 'dot', image: true }} />
        <CachedAvatar label="Bot" size={44} />
      </Exhibit>
      <Exhibit name="Logo">
        <Logo size={48} />
        {(['violet', 'ink', 'paper', 'night'] as const).map((tone) => <Logo key={tone} variant="app-win" tone={tone} size={48} />)}
        <Logo variant="app-mac" size={48} />
        <Logo variant="app-linux" size={48} />
        <Logo variant="tray" size={22} tone="ink" />
        <Logo variant="tray" size={22} tone="paper" />
      </Exhibit>
    </Exhibition>
  )
}
