/** The beginning of queries that return rows of type `MessageWithFile` */
export const SELECT_MESSAGE_WITH_FILE = `SELECT Messages.*,
  Chatappendixs.id AS Chatappendixsid, Chatappendixs.uuid AS Chatappendixsuuid, Chatappendixs.content AS Chatappendixscontent
  FROM Messages LEFT JOIN Chatappendixs ON Chatappendixs.id = Messages.appendixId`
