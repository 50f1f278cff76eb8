import type { Complaint, ComplaintGoal, ComplaintType } from '@/wire/complaint'
import { ajax } from './client'

export const complaintTypeList = (goal: ComplaintGoal) => ajax<ComplaintType[]>({ url: '/complaint/typeList', params: { goal }, needToken: true })
export const addCompliant = (complaint: Complaint) => ajax({ url: '/complaint/add', method: 'POST', data: complaint, isJson: true, needToken: true })
