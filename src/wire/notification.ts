/** 1 a user, 2 a group, 3 system notices, 4 an official account, 5 service notices, 6 interaction notices */
export type DisturbType = 1 | 2 | 3 | 4 | 5 | 6
