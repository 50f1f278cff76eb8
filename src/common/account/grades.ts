export interface DonorGrade {
  /** The total of donations in yuan from which a user has this grade */
  min: number
  /** The total of donations in yuan from which a user has the next grade */
  max: number
  title: string
  icon: string
  /** Width and height of the donor grade's badge in rpx */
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

/** Returns the grade for a total of donations in yuan; undefined for an invalid amount. */
export function get_grade(amount: number | string): DonorGrade | undefined {
  const sum = Number(amount)
  return DONOR_GRADES.find(({ min, max }) => sum >= min && sum < max)
}

export interface LiveGrade {
  icon: string
  bg: string
  /**
   * The banner shown when the user joins a live room, from grade 20 on. `frame` is added from grade 40 on, `light` from
   * 60 on.
   */
  bigBg?: string
  frame?: { image: string, width: number, height: number }
  light?: string
}

const pictureUrlOf = (name: string) => `/static/live_broadcast/grade/${name}.svg`

const BANNERS: Pick<LiveGrade, 'bigBg' | 'frame' | 'light'>[] = [
  { bigBg: pictureUrlOf('grade-big-bg-4') },
  { bigBg: pictureUrlOf('grade-big-bg-4') },
  { bigBg: pictureUrlOf('grade-big-bg-5'), frame: { image: pictureUrlOf('special-3'), width: 400, height: 84 } },
  { bigBg: pictureUrlOf('grade-big-bg-6'), frame: { image: pictureUrlOf('special-2'), width: 450, height: 90 } },
  { bigBg: pictureUrlOf('grade-big-bg-7'), frame: { image: pictureUrlOf('special-1-1'), width: 420, height: 74 }, light: pictureUrlOf('special-1-2') },
]
const PLAIN_GRADES = 3

const LIVE_GRADES: LiveGrade[] = Array.from({ length: PLAIN_GRADES + BANNERS.length }, (_, index) => ({
  icon: pictureUrlOf(`grade-${index}`),
  bg: pictureUrlOf(`grade-bg-${index}`),
  ...BANNERS[index - PLAIN_GRADES],
}))

/**
 * Returns the index of a live grade in the table of badges: 0 for grade 0, 1 for grades 1 to 9, 2 for 10 to 19 and so
 * on.
 */
export const getLiveGradeBadgeIndex = (grade: number): number => grade ? Math.floor(grade / 10) + 1 : 0

/** Returns the badge and banner for a live grade. All grades from 60 on share the last ones. */
export const gradeInfo = (grade: number | string = 0): LiveGrade | undefined =>
  LIVE_GRADES[Math.min(getLiveGradeBadgeIndex(Number(grade)), LIVE_GRADES.length - 1)]
