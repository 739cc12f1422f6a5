#include "support/CommunityServer.h"

#include <iostream>

// Serves sign-in, chat and an update on the loopback address until its input ends, for trying them in the window.

int main()
{
    CommunityServer server;
    server.addConversation();

    std::cout << "KV5_SERVER_URL=" << server.address() << "\n"
              << "A line typed here is said in the chat. \"/hang\", \"/garbage\" and \"/expire\" spoil the answers, \"/mend\" ends that." << std::endl;

    for (std::string line; std::getline (std::cin, line);)
    {
        if (line == "/hang")
            server.answerWith ({}, {});
        else if (line == "/garbage")
            server.answerWith ({}, LoopbackServer::answer ("<html>"));
        else if (line == "/expire")
            server.answerWith ({}, LoopbackServer::answer ({}, 401));
        else if (line == "/mend")
            server.setMischief (nullptr);
        else
            server.addMessage ("mo@studio.example", line);
    }
}
