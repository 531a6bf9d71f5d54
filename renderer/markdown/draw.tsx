/*
 * Turns the nodes of a parsed Markdown text into React nodes. draw picks the element by the node's
 * type and goes down through drawAll for the children, while lists and tables have functions of
 * their own that come back to the same two. One iterator of footnote marks is handed down the
 * whole way, and each footnote reference takes the next mark from it. The nodes therefore have to
 * be drawn once and in the order of the text, or the marks end up at the wrong references.
 */
import type { AlignType, List, ListItem, Nodes, PhrasingContent, Table } from 'mdast'
import type { Key, ReactNode } from 'react'

import { CodeBlock } from './CodeBlock.tsx'
import { ExternalImage } from './ExternalImage.tsx'
import { FileName } from './FileName.tsx'
import { FootnoteMark } from './FootnoteMark.tsx'
import styles from './Markdown.module.css'
import { MarkdownLink } from './MarkdownLink.tsx'
import { isMention } from './mentions.ts'

/** The marks of the footnotes in a block, taken one after the other. */
type Marks = Iterator<string, undefined>

/**
 * Without marks the default iterator has ended before it begins, so a footnote reference drawn
 * this way gets an empty mark. The index serves as key, which stays the same for earlier nodes
 * while a text grows at its end.
 */
export const drawAll = (nodes: readonly Nodes[], marks: Marks = none()): ReactNode[] => nodes.map((node, index) => draw(node, marks, index))

/** A place in a parsed text as it is shown. What isn't named here shows nothing, above all HTML. */
export function draw(node: Nodes, marks: Marks, key?: Key): ReactNode {
  switch (node.type) {
    case 'text':
      return node.value
    case 'paragraph':
      return <p key={key}>{drawAll(node.children, marks)}</p>
    case 'heading': {
      // The page's own heading stands above all of them.
      const Heading = headings[node.depth]
      return <Heading key={key}>{drawAll(node.children, marks)}</Heading>
    }
    case 'strong':
      return <strong key={key}>{drawAll(node.children, marks)}</strong>
    case 'emphasis':
      // Mentions travel through the tree as emphasis nodes with a data object of their own, so
      // they have to be told apart here before the rest becomes ordinary emphasis.
      return isMention(node)
        ? <span key={key} className={styles['mention']}>{drawAll(node.children, marks)}</span>
        : <em key={key}>{drawAll(node.children, marks)}</em>
    case 'delete':
      return <del key={key}>{drawAll(node.children, marks)}</del>
    case 'inlineCode':
      return <FileName key={key} name={node.value}><code>{node.value}</code></FileName>
    case 'break':
      return <br key={key} />
    case 'link':
      return <MarkdownLink key={key} href={node.url}>{drawAll(node.children.map(inLink), marks)}</MarkdownLink>
    case 'image':
      // With the address in the key, another image at the same place gets a fresh component and
      // doesn't take over the state of the one before.
      return <ExternalImage key={`${key} ${node.url}`} src={node.url} alt={node.alt ?? ''} />
    case 'footnoteReference':
      // This moves the shared iterator on by one. Once the marks have run out, next() gives
      // undefined, which becomes an empty mark.
      return <FootnoteMark key={key} mark={marks.next().value ?? ''} />
    case 'blockquote':
      return <blockquote key={key}>{drawAll(node.children, marks)}</blockquote>
    case 'list':
      return drawList(node, marks, key)
    case 'code':
      return <CodeBlock key={key} language={node.lang ?? ''} code={node.value} />
    case 'table':
      return drawTable(node, marks, key)
    case 'thematicBreak':
      return <hr key={key} />
    default:
      return null
  }
}

/** What loads an image is a button, and there can be none in a link. */
const inLink = (node: PhrasingContent): PhrasingContent =>
  node.type === 'image' ? { type: 'text', value: node.alt || node.url } : node

/**
 * Each level moves down by one, so "# A" becomes h2. HTML ends at h6, which depths 5 and 6
 * therefore share.
 */
const headings = { 1: 'h2', 2: 'h3', 3: 'h4', 4: 'h5', 5: 'h6', 6: 'h6' } as const

function* none(): Generator<string, undefined> {}

function drawList(list: List, marks: Marks, key: Key | undefined): ReactNode {
  // Either the list or the item itself can ask for paragraphs. The items are drawn right here, one
  // after the other, which keeps the footnote marks in order.
  const items = list.children.map((item, index) => drawItem(item, list.spread === true || item.spread === true, marks, index))
  // A list that begins with "3." keeps counting from 3.
  return list.ordered ? <ol key={key} start={list.start ?? 1}>{items}</ol> : <ul key={key}>{items}</ul>
}

/** The lines of a dense list are no paragraphs. */
function drawItem(item: ListItem, isSpread: boolean, marks: Marks, key: Key): ReactNode {
  // For an item without a checkbox this is null or undefined, while false is a task still to be
  // done, so a test for truth would lose the empty boxes.
  const isTask = typeof item.checked === 'boolean'
  return (
    <li key={key} className={isTask ? styles['task'] : undefined}>
      {isTask && <span className={styles['box']}>{item.checked ? '☑' : '☐'}</span>}
      {item.children.map((child, index) =>
        child.type === 'paragraph' && !isSpread ? drawAll(child.children, marks) : draw(child, marks, index),
      )}
    </li>
  )
}

/**
 * The first row of the tree is the table's head. If there are no rows at all, head is undefined
 * and the head row stays empty.
 */
function drawTable({ align, children: [head, ...rows] }: Table, marks: Marks, key: Key | undefined): ReactNode {
  // The columns ":--" and "--:" give left and right. A column without a direction has null, which
  // becomes undefined so that no textAlign is set.
  const style = (column: number) => ({ textAlign: align?.[column] satisfies AlignType | undefined ?? undefined })
  return (
    <div key={key} className={styles['table']}>
      <table>
        <thead>
          <tr>{head?.children.map((cell, column) => <th key={column} style={style(column)}>{drawAll(cell.children, marks)}</th>)}</tr>
        </thead>
        <tbody>
          {rows.map((row, index) => (
            <tr key={index}>
              {row.children.map((cell, column) => <td key={column} style={style(column)}>{drawAll(cell.children, marks)}</td>)}
            </tr>
          ))}
        </tbody>
      </table>
    </div>
  )
}
