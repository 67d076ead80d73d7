import { type ComponentProps, type DragEvent, useState } from 'react'

/** What a dragged champion carries: its own id, and the role that it comes from. */
const HERO = 'hero'
const ROLE = 'role'

/** For what can be dragged to a role, or back to the pool. */
export function draggedHero(heroId: number, fromRole?: string) {
  return {
    draggable: true,
    onDragStart({ dataTransfer }: DragEvent) {
      dataTransfer.effectAllowed = 'move'
      dataTransfer.setData(HERO, String(heroId))
      if (fromRole !== undefined) dataTransfer.setData(ROLE, fromRole)
    },
  }
}

interface DropZoneProps extends Omit<ComponentProps<'section'>, 'onDrop'> {
  /** Takes only champions that have a role. */
  fromRolesOnly?: boolean
  onDrop: (heroId: number) => void
}

export function DropZone({ fromRolesOnly = false, onDrop, ...rest }: DropZoneProps) {
  const [isOver, setOver] = useState(false)
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the keyboard has the menu of the bench
    <section
      {...rest}
      data-drop={isOver || undefined}
      onDragOver={event => {
        if (!event.dataTransfer.types.includes(fromRolesOnly ? ROLE : HERO)) return
        event.preventDefault()
        setOver(true)
      }}
      onDragLeave={event => {
        if (!event.currentTarget.contains(event.relatedTarget as Node | null)) setOver(false)
      }}
      onDrop={event => {
        event.preventDefault()
        setOver(false)
        onDrop(Number(event.dataTransfer.getData(HERO)))
      }}
    />
  )
}
