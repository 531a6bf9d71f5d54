/*
 * Shows the example view in both modes, one below the other. Presses and size reports end in an
 * empty act, while turning still works inside each island.
 */
import { Exhibit, Exhibition } from '../gallery/Exhibit.tsx'
import { useWords } from '../gallery/useWords.ts'
import { exampleView } from './exampleView.ts'
import { Island } from './Island.tsx'

export function LiveIsland() {
  const say = useWords()
  return (
    <Exhibition>
      <Exhibit name={say('实时状态', 'Live island')}>
        <Island view={exampleView} act={() => {}} />
        <br />
        <Island view={{ ...exampleView, mode: 'avatars' }} act={() => {}} />
      </Exhibit>
    </Exhibition>
  )
}
