/** The beginning of an SQL query that returns messages with their local files, as `MessageWithFile` */
export const SELECT_MESSAGE_WITH_FILE = `SELECT Messages.*,
  Chatappendixs.id AS Chatappendixsid, Chatappendixs.uuid AS Chatappendixsuuid, Chatappendixs.content AS Chatappendixscontent
  FROM Messages LEFT JOIN Chatappendixs ON Chatappendixs.id = Messages.appendixId`
