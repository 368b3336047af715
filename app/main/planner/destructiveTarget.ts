import { inPlainLetters } from '../../shared/asRead'

const DESTRUCTIVE_WORDS =
  /\b(delete|remove|trash|discard|uninstall|erase|format|wipe|close|quit|shut\s*down|sign\s*out|log\s*out)\b/i

/** The gravest of them, as they stand on the buttons of other languages. */
const DELETE = [
  'löschen?|entfernen?|verwerfen|deinstallieren|verwijder(?:en)?|supprimer?|effacer?|désinstaller?',
  'eliminar?|eliminare|borrar?|cancellare?|excluir|apagar?|remover?|usuń|удалить|удалите?|стереть',
  'sil|silin|kaldır|حذف|احذف|إزالة|xóa|xoá|gỡ',
]
const DELETE_IN_WORDS = new RegExp(
  String.raw`(?<![\p{L}\p{M}])(?:${inPlainLetters(DELETE.join('|'))})(?![\p{L}\p{M}])`,
  'u',
)
/** These languages write no blanks between words, or put endings on them. */
const DELETE_ANYWHERE = /删除|刪除|移除|卸载|清空|削除|消去|破棄|アンインストール|삭제|제거/

/** Whether a button, a step or a goal names something that may be hard to undo. */
export const isDestructiveTarget = (text?: string | null) => {
  const plain = inPlainLetters(text ?? '')
  return (
    DESTRUCTIVE_WORDS.test(text ?? '') || DELETE_IN_WORDS.test(plain) || DELETE_ANYWHERE.test(plain)
  )
}
