import type { Stored } from './collection'
import type { ComplaintGoal, ComplaintType } from '@/wire/complaint'
import { defineCollection } from './collection'

/** A complaint about a user, group, merchant or live room. No endpoint returns complaints. */
export interface FiledComplaint extends Stored {
  uid: number
  fid: number
  goal: ComplaintGoal
  typeId: number
  content: string
  img: string[]
  createTime: number
}

export const complaints = defineCollection<FiledComplaint>('complaints')

const USER_REASONS = ['发布色情低俗内容', '骚扰他人', '存在欺诈骗钱行为', '传播谣言', '冒充他人', '账号可能被盗用', '侵犯权益', '其他']
const REASONS: Record<ComplaintGoal, string[]> = {
  0: USER_REASONS,
  1: ['群内有色情低俗内容', '群内有赌博行为', '存在欺诈骗钱行为', '传播谣言', '骚扰成员', '其他'],
  2: ['商家信息不实', '虚假宣传', '商品或服务有质量问题', '违规收费', '其他'],
  3: ['直播内容低俗', '诱导消费', '言语辱骂', '侵犯权益', '未成年人直播', '其他'],
}

/** The ids of the reasons start at 100 for users, at 200 for groups and so on, so that all differ. */
const IDS_PER_GOAL = 100
export const complaintReasonsFor = (goal: ComplaintGoal): ComplaintType[] => REASONS[goal].map((name, at) => ({ id: (goal + 1) * IDS_PER_GOAL + at, name }))
