/*
 * Fetches the complaint types for a goal and submits complaints, both with the user's token.
 */
import type { Complaint, ComplaintGoal } from '@/wire/complaint'
import { list } from '@/common/schema'
import { complaintType } from '@/wire/complaint'
import { ajax } from './client'
import { questionIfContentChanged } from './writes/pendingWrites'

export const complaintTypeList = (goal: ComplaintGoal) => ajax({ reads: list(complaintType), url: '/complaint/typeList', params: { goal }, needToken: true })
/**
 * `what` contains the goal and `fid`, so pending complaints about different targets are kept
 * apart.
 */
export const addCompliant = (complaint: Complaint) => ajax({ url: '/complaint/add', method: 'POST', data: complaint, isJson: true, needToken: true, makes: { what: `complaint about ${complaint.goal} ${complaint.fid}`, findExisting: questionIfContentChanged } })
