/*
 * Supplies the sample entries that the dialogs and the pickers put inside a PopupMenu; the buttons
 * carry no click handlers, so pressing one does nothing of its own.
 */
import { Button } from '../kit/Button.tsx'
import { Icon } from '../kit/Icon.tsx'
import { useWords } from './useWords.ts'

export function MenuEntries() {
  const say = useWords()
  return (
    <>
      <Button variant="ghost">
        <Icon name="copy" size={16} />
        {say('复制', 'Copy')}
      </Button>
      <Button variant="ghost">
        <Icon name="folder" size={16} />
        {say('在文件夹中显示', 'Show in folder')}
      </Button>
      <Button variant="ghost" danger>
        <Icon name="trash" size={16} />
        {say('删除', 'Delete')}
      </Button>
    </>
  )
}
