export interface DonorGrade {
  /** The lowest amount in yuan */
  min: number
  /** The lowest amount of the next grade */
  max: number
  title: string
  icon: string
  /** Size of the badge in rpx */
  width: number
  height: number
}

const donorGrade = (min: number, max: number, title: string, letter: string, width: number): DonorGrade =>
  ({ min, max, title, icon: `/static/love_list/grade_${letter}.svg`, width, height: 32 })

const DONOR_GRADES = [
  donorGrade(0, 0.01, '人', 'A', 0),
  donorGrade(0.01, 100, '好心人', 'A', 88),
  donorGrade(100, 1000, '爱心达人', 'B', 104),
  donorGrade(1000, 5000, '爱心大使', 'C', 104),
  donorGrade(5000, 20_000, '爱心天使', 'D', 104),
  donorGrade(20_000, 1e21, '慈善家', 'E', 88),
]

/** The badge for a total of donations; undefined for an invalid amount */
export function get_grade(amount: number | string): DonorGrade | undefined {
  const sum = Number(amount)
  return DONOR_GRADES.find(({ min, max }) => sum >= min && sum < max)
}

export interface LiveGrade {
  icon: string
  bg: string
  /** The banner when a user of a high grade joins. From 40 on it has a frame, from 60 on also a light effect. */
  bigBg?: string
  frame?: { image: string, width: number, height: number }
  light?: string
}

const picture = (name: string) => `/static/live_broadcast/grade/${name}.svg`

const BANNERS: Pick<LiveGrade, 'bigBg' | 'frame' | 'light'>[] = [
  { bigBg: picture('grade-big-bg-4') },
  { bigBg: picture('grade-big-bg-4') },
  { bigBg: picture('grade-big-bg-5'), frame: { image: picture('special-3'), width: 400, height: 84 } },
  { bigBg: picture('grade-big-bg-6'), frame: { image: picture('special-2'), width: 450, height: 90 } },
  { bigBg: picture('grade-big-bg-7'), frame: { image: picture('special-1-1'), width: 420, height: 74 }, light: picture('special-1-2') },
]
const PLAIN_GRADES = 3

const LIVE_GRADES: LiveGrade[] = Array.from({ length: PLAIN_GRADES + BANNERS.length }, (_, index) => ({
  icon: picture(`grade-${index}`),
  bg: picture(`grade-bg-${index}`),
  ...BANNERS[index - PLAIN_GRADES],
}))

/** The index of a grade in the badge tables: 0 for grade 0, 1 for 1 to 9, 2 for 10 to 19 and so on */
export const liveGradeIndex = (grade: number): number => grade ? Math.floor(grade / 10) + 1 : 0

/** The badge of a live user; grades from 70 on share the last one. */
export const gradeInfo = (grade: number | string = 0): LiveGrade | undefined =>
  LIVE_GRADES[Math.min(liveGradeIndex(Number(grade)), LIVE_GRADES.length - 1)]
