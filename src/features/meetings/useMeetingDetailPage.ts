/*
 * Looks up the record by the `id` in the page's query and derives the displayed values from it.
 * While there is no record, `people` is empty and `host` is an empty string.
 */
import { computed } from 'vue'
import { useLiveQuery } from '@/data/liveQuery'
import { findCall } from '@/data/messages/calls'
import { callMembersOf } from '@/features/calls/callRecords'
import { jump_url } from '@/frame/navigation'
import { usePage } from '@/frame/page'
import { useSubmit } from '@/frame/submit'
import { joinMeeting } from './startMeeting'

/** The meeting record that a detail page displays, with the functions of its buttons: join and share */
export function useMeetingDetailPage() {
  const { query } = usePage()
  const { data: record, loadState, reload } = useLiveQuery(['Calls'], () => findCall(Number(query.id)))
  const people = computed(() => record.value ? callMembersOf(record.value) : [])
  const host = computed(() => people.value.find(({ id }) => id === record.value?.sender)?.name ?? '')
  // Everything but 'quick' counts as booked, also while no record is loaded.
  const kind = computed(() => record.value?.type === 'quick' ? '快速会议' : '预约会议')
  // `extra` holds the meeting's number. `join` and `share` read the record without a check, so
  // call them only once it is loaded.
  const { is_load, submit } = useSubmit(() => joinMeeting(record.value!.extra))
  const share = () => jump_url('/pages/share/index', { type: 2, meeting_type: 'h5', id: record.value!.extra })
  return { record, loadState, reload, people, host, kind, isJoining: is_load, join: submit, share }
}
