/*
 * Holds the words for connecting the first AI model, in Chinese and English. They cover three ways
 * in: a service from the list, a program on this computer, or an address that the person enters.
 * All of them lead on to choosing a model, by search or by typing its name where the service lists
 * none.
 */
import type { Section } from '../section.ts'

/**
 * {name} stands for the service and {variable} for the place in the environment that holds a key;
 * both have to keep their spelling in the two languages. The key has two labels, since
 * setup.keyOptional tells the person that the field may stay empty.
 */
export const section = {
  'setup.title': ['连接一个 AI 模型', 'Connect an AI model'],
  'setup.subtitle': ['选择你已经在用的服务。', 'Choose a service that you already use.'],
  'setup.more': ['更多服务', 'More services'],
  'setup.local': ['这台电脑上的模型', 'A model on this computer'],
  'setup.localHint': ['Ollama、LM Studio 等', 'Ollama, LM Studio and others'],
  'setup.custom': ['其他服务', 'Another service'],
  'setup.customHint': ['公司内部或你自己的服务地址', 'An address of your company or your own'],

  'setup.connectTo': ['连接{name}', 'Connect {name}'],
  'setup.keyHint': ['粘贴你在{name}账户里创建的 API 密钥。', 'Paste the API key from your {name} account.'],
  'setup.key': ['API 密钥', 'API key'],
  'setup.keyOptional': ['API 密钥（可不填）', 'API key (if it needs one)'],
  'setup.keySafe': ['密钥只保存在这台电脑上，并且已加密。', 'Your key stays on this computer, encrypted.'],
  'setup.keyFromEnvironment': ['使用 {variable} 中的密钥', 'Use the key in {variable}'],
  'setup.connect': ['连接', 'Connect'],

  'setup.localTitle': ['连接这台电脑上的模型', 'Connect a model on this computer'],
  'setup.localSubtitle': [
    '先打开运行模型的程序，再从这里连接。',
    'Start the program that runs your models, then connect to it.',
  ],
  'setup.program': ['程序', 'Program'],
  'setup.customTitle': ['连接其他服务', 'Connect another service'],
  'setup.customSubtitle': ['填写服务地址，并选择它兼容的接口。', 'Enter its address and choose what it is compatible with.'],
  'setup.address': ['地址', 'Address'],
  'setup.compatibleWith': ['兼容的接口', 'Compatible with'],

  'setup.modelTitle': ['选择模型', 'Choose a model'],
  'setup.modelSubtitle': ['你的主 Bot 会用它来思考和回复。', 'Your main Bot thinks and answers with it.'],
  'setup.modelSearch': ['搜索模型', 'Search models'],
  'setup.modelNone': ['没有找到这样的模型', 'No model found'],
  'setup.modelName': ['模型名称', 'Model name'],
  'setup.modelNameHint': ['这个服务没有列出模型，请填写你要用的名称。', 'This service lists no models. Enter the name of the one you want.'],
  'setup.start': ['开始使用', 'Get started'],
} as const satisfies Section
