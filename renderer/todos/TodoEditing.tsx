import { createContext, type ReactNode, useContext, useState } from 'react'

import { PersonalTodoEditor, type PersonalTodoEditorProps } from './PersonalTodoEditor.tsx'

type Request = Omit<PersonalTodoEditorProps, 'close'>

const EditContext = createContext<((request: Request) => void) | undefined>(undefined)

/** Opens the editor for a todo, or for a new one. */
export function useTodoEditor(): (request: Request) => void {
  const edit = useContext(EditContext)
  if (!edit) throw new Error('useTodoEditor must be used inside TodoEditing')
  return edit
}

/** Shows the editor above everything that lists todos: a list may be read anew, or lose the todo, while somebody types. */
export function TodoEditing({ children }: { children: ReactNode }) {
  const [request, setRequest] = useState<Request>()
  return (
    <EditContext value={setRequest}>
      {children}
      {request && <PersonalTodoEditor {...request} close={() => setRequest(undefined)} />}
    </EditContext>
  )
}
